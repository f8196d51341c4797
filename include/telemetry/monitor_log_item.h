// One record of the monitor log: what happened, and numbered values about it.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/text.h"
#include "telemetry/snowplow_object.h"

namespace NV_webservice {

/// Values have keys from 0 to 159, from 161 to 204 (telemetry) and from 2000 to 2016; a value under
/// any other key is ignored. The first value under a key stays. An item is used by one thread at a
/// time.
class IMonitorLogItem {
 public:
  using Text = Welm::CStringT;
  using Object = std::unique_ptr<QuroSnowplow::ISnowplowObject>;

  virtual ~IMonitorLogItem() = default;

  virtual bool IsValid() const = 0;

  /// Without a location or an event nothing changes. An empty client type leaves the present one.
  virtual void SetEvent(const Text& location, const Text& event, const Text& subEvent) = 0;
  virtual void SetEvent(const Text& clientType, const Text& location, const Text& event,
                        const Text& subEvent) = 0;
  /// The same by the numbers of the names; only the sub-event may be a number without one.
  /// Client type 0: main client; 1: chat; 2: phone; 3: clips. Location 59: telemetry of the chat.
  virtual void SetEventByIds(int32_t clientType, int32_t location, int32_t event,
                             int32_t subEvent) = 0;
  /// Only for items that were created for it.
  virtual void SetCodecStrategy(int32_t clientType, const Text& strategy, const Text& type,
                                const Text& name, const Text& value) = 0;
  /// Stands in place of everything else.
  virtual void SetText(const Text& text) = 0;

  virtual const Text& GetClientType() const = 0;
  virtual const Text& GetEventLoc() const = 0;
  virtual const Text& GetEvent() const = 0;
  virtual const Text& GetSubEvent() const = 0;

  virtual void SetBool(int32_t key, bool value) = 0;
  virtual void SetDouble(int32_t key, double value) = 0;
  virtual void SetInt(int32_t key, int32_t value) = 0;
  virtual void SetInt64(int32_t key, int64_t value) = 0;
  /// An empty text is no value.
  virtual void SetString(int32_t key, const Text& value) = 0;

  /// Takes the object over, unless the key is ignored: then it stays with the caller.
  virtual void SetObject(int32_t key, Object&& object) = 0;
  virtual void SetObjectArray(int32_t key, std::vector<Object> objects) = 0;
};

}  // namespace NV_webservice
