// Walks every telemetry class as the host meets it: in the loaded module, by exported names.
#include <gmock/gmock.h>
#include <json/json.h>
#include <openssl/evp.h>

#include <memory>

#include "host/module_host.h"
#include "telemetry/metrics_names.h"
#include "telemetry/object_id.h"

namespace QuroSnowplow {
namespace {

using Factory = ISnowplowObject*();

std::string Sha256(const std::string& text) {
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned length = 0;
  EVP_Digest(text.data(), text.size(), digest, &length, EVP_sha256(), nullptr);

  std::string hex;
  for (unsigned i = 0; i < length; ++i) {
    constexpr char kDigits[] = "0123456789abcdef";
    hex += kDigits[digest[i] >> 4];
    hex += kDigits[digest[i] & 15];
  }
  return hex;
}

/// us.quro.<area>.<Class> for an event, us.quro.<area>.entities.<Class without "Entity"> otherwise.
std::string FactoryName(std::string fullName) {
  constexpr std::string_view kEntities = ".entities.";
  fullName.erase(0, std::string_view("us.quro.").size());

  const size_t entities = fullName.find(kEntities);
  if (entities != std::string::npos)
    fullName.replace(entities, kEntities.size(), "_") += "Entity";
  else
    fullName.replace(fullName.find('.'), 1, "_");
  return "QuroSnowplow_Create_" + fullName;
}

TEST(TelemetryClassesTest, AllAreExportedAndWriteThemselves) {
  ModuleHost module;
  ASSERT_TRUE(module) << module.Error();
  auto* const factories = module.Find<Factory* const>("g_QuroSnowplow_Object_Create_Map");
  ASSERT_TRUE(factories);

  std::string schemas;
  for (int id = 1; id <= 145; ++id) {
    const std::unique_ptr<ISnowplowObject> byNumber(factories[id - 1]());
    schemas += byNumber->getSchema() + "\n";

    const std::string name = FactoryName(byNumber->getFullName());
    auto* const factory = module.Find<Factory>(name.c_str());
    ASSERT_TRUE(factory) << name;
    const std::unique_ptr<ISnowplowObject> byName(factory());
    EXPECT_EQ(byName->getSchema(), byNumber->getSchema());

    auto* const serial = static_cast<ISnowplowJsonSerial*>(byName->queryInterface(-2));
    Json::Value json;
    std::string text;
    const bool valid = byName->validate();
    EXPECT_EQ(valid, byName->getValidateError().empty()) << name;
    EXPECT_EQ(serial->getJson(json), valid);
    EXPECT_EQ(serial->writeJson(text), valid);
    EXPECT_EQ(text + "\n", Json::FastWriter().write(json));
  }

  // Servers know the classes by these names and versions. When one has changed on purpose, and no
  // other, the new values are right.
  EXPECT_EQ(schemas.size(), 8117u);
  EXPECT_EQ(Sha256(schemas), "0d87db0510b26af2852c56cb543089eda8f01a67905a423974a1242fed23eec0")
      << schemas;
}

TEST(TelemetryClassesTest, TheirTablesAreExported) {
  ModuleHost module;
  ASSERT_TRUE(module) << module.Error();

  auto* const systems = module.Find<const char* const>("_s_Device_os_name_str");
  auto* const toggles =
      module.Find<const char* const>("_s_Device_when_collection_toggle_off_action_str");
  ASSERT_TRUE(systems && toggles);
  EXPECT_STREQ(systems[7], "windows");
  EXPECT_EQ(systems[8], nullptr);
  EXPECT_STREQ(toggles[4], "na");
  EXPECT_EQ(toggles[5], nullptr);
}

TEST(TelemetryClassesTest, HaveTheNumbersFrom1To145) {
  for (int id : {-1, 0, 146}) EXPECT_EQ(QuroSnowplowUtils::createObject(ObjectID(id)), nullptr);
  EXPECT_EQ(QuroSnowplowUtils::queryJsonSerialObject(nullptr), nullptr);

  EXPECT_EQ(ObjectID_clips_ClipsConfigEntity, 31);
  EXPECT_EQ(ObjectID_client_sdk_ClientSdkInteract, 36);
}

TEST(MetricsNamesTest, ReadTheTablesOfTheEvent) {
  EXPECT_STREQ(MetricsLoginEventToString(e_quro_perfmetrics_Perfmetrics_login_event_app_login),
               "app_login");
  EXPECT_STREQ(MetricsHeartBeatEventToString(e_quro_perfmetrics_Perfmetrics_heartbeat_event(10)),
               "webservice_heartbeat");
  EXPECT_STREQ(
      MetricsFetchHandlerEventToString(e_quro_perfmetrics_Perfmetrics_fetch_handler_event(11)),
      "request_optionkeys_handler");
  for (int unknown : {-1, 0, 30, 31})
    EXPECT_STREQ(MetricsLoginEventToString(e_quro_perfmetrics_Perfmetrics_login_event(unknown)),
                 "");
}

}  // namespace
}  // namespace QuroSnowplow
