// Creates telemetry objects by number, and holds what hashes the identifiers in them.
#pragma once

#include <string>

#include "telemetry/snowplow_object.h"

namespace QuroSnowplow {

/// The numbers of the classes, in telemetry/object_id.h.
enum ObjectID : int;

class ISnowplowCrypt {
 public:
  virtual ~ISnowplowCrypt() = default;

  /// May be called on any thread that writes a telemetry object.
  virtual std::string hash(const char* value, const char* key) = 0;
};

class TELEMETRY_EXPORT QuroSnowplowUtils {
 public:
  /// Null for a number without a class. The caller owns the object.
  static ISnowplowObject* createObject(ObjectID id);

  /// Null for null.
  static ISnowplowJsonSerial* queryJsonSerialObject(ISnowplowObject* object);

  /// Installs what hashes identifiers in the whole process; null removes it. The caller keeps it
  /// alive while it is installed. Without it, identifiers are written in clear.
  static void setCrypt(ISnowplowCrypt* crypt);
  static ISnowplowCrypt* currentCrypt();
};

}  // namespace QuroSnowplow
