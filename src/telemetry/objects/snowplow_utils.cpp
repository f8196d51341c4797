#include "telemetry/snowplow_utils.h"

#include <atomic>
#include <iterator>

#include "telemetry/object_id.h"

namespace QuroSnowplow {
namespace {

std::atomic<ISnowplowCrypt*> g_crypt = nullptr;

}  // namespace

ISnowplowObject* QuroSnowplowUtils::createObject(ObjectID id) {
  const int count = std::size(g_QuroSnowplow_Object_Create_Map);
  return id >= 1 && id <= count ? g_QuroSnowplow_Object_Create_Map[id - 1]() : nullptr;
}

ISnowplowJsonSerial* QuroSnowplowUtils::queryJsonSerialObject(ISnowplowObject* object) {
  return object ? static_cast<ISnowplowJsonSerial*>(object->queryInterface(-2)) : nullptr;
}

void QuroSnowplowUtils::setCrypt(ISnowplowCrypt* crypt) {
  g_crypt = crypt;
}

ISnowplowCrypt* QuroSnowplowUtils::currentCrypt() {
  return g_crypt;
}

}  // namespace QuroSnowplow
