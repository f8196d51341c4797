#include "telemetry/monitor_log/monitor_log_item.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "telemetry/monitor_log/monitor_log_names.h"
#include "telemetry/snowplow_utils.h"

namespace NV_webservice {
namespace {

using QuroSnowplow::ObjectID;
using QuroSnowplow::QuroSnowplowUtils;

TEST(MonitorLogItemTest, BecomesOneLine) {
  const struct {
    std::function<void(MonitorLogItem&)> fill;
    std::string text;
  } cases[] = {
      {[](auto&) {}, R"("client_type":"Chat","event":"Start Meeting","event_loc":"Meeting Tab")"},
      {[](auto& item) {
         item.SetInt(110, 5);
         item.SetInt64(2013, 7);
       },
       R"({"chat_latency":7,"client_type":"Chat","event":"Start Meeting",)"
       R"("event_loc":"Meeting Tab","sub_event":""})"
       "\n"},
      {[](auto& item) {
         item.SetInt(5, 1);
         item.SetInt(5, 2);
       },
       R"("sub_event":1})"},
      {[](auto& item) {
         item.SetDouble(16, 0.1);
         item.SetBool(12, true);
         item.SetString(24, "");
         item.SetString(23, std::string_view("a\0b", 3));
       },
       R"("duration":0.10000000000000001,"event":"Start Meeting","event_loc":"Meeting Tab",)"
       R"("in_meeting":true,"record":"a","sub_event":""})"},
      {[](auto& item) { item.SetEvent("", "A", "B", "\xE2\x80\x99"); },
       R"({"client_type":"Chat","event":"B","event_loc":"A","sub_event":"\u2019"})"},
      {[](auto& item) {
         for (const int key : {-1, 160, 205, 1999, 2017}) item.SetInt(key, 1);
       },
       R"({"client_type":"Chat","event":"Start Meeting",)"},
      {[](auto& item) { item.SetString(23, "a\"b"); }, R"("record":"a\"b")"},
      {[](auto& item) { item.SetString(23, "a\\b"); }, R"("record":"a\\b")"},
      {[](auto& item) { item.SetObjectArray(23, std::vector<IMonitorLogItem::Object>(1)); },
       R"("event_loc":"Meeting Tab","sub_event":""})"},
      {[](auto& item) { item.SetBool(170, true); }, "null\n"},
      {[](auto& item) { item.SetText("any text"); }, "any text"},
  };
  for (const auto& [fill, text] : cases) {
    MonitorLogItem item;
    item.SetString(2, "QURO");
    item.SetEventByIds(1, 0, 0, 9999);
    fill(item);
    EXPECT_THAT(item.GetText(), testing::HasSubstr(text));
  }
}

TEST(MonitorLogItemTest, IsKnownByItsNames) {
  MonitorLogItem item;
  EXPECT_FALSE(item.IsValid());
  item.SetEventByIds(4, 0, 0, 0);
  item.SetEventByIds(1, 67, 0, 0);
  item.SetEventByIds(1, 0, 253, 0);
  EXPECT_EQ(item.GetEventKey(), "");
  EXPECT_EQ(item.GetText(), "");

  item.SetEvent("Home Tab", "Search", "");
  EXPECT_EQ(item.GetEventKey(), "Home Tab#Search#");
  item.SetEventByIds(1, 0, 0, 9999);
  EXPECT_EQ(item.GetEventKey(), "Chat#Meeting Tab#Start Meeting#");
  item.SetEvent("Home Tab", "Search", "Yes");
  EXPECT_EQ(item.GetEventKey(), "Chat#Home Tab#Search#Yes");
}

TEST(MonitorLogItemTest, LeavesAnObjectWithItsOwnerUnderAWrongKey) {
  MonitorLogItem item;
  IMonitorLogItem::Object object(QuroSnowplowUtils::createObject(ObjectID(1)));
  item.SetObject(160, std::move(object));
  EXPECT_NE(object, nullptr);
  EXPECT_TRUE(item.IsValid());
  item.SetObject(201, std::move(object));
  EXPECT_EQ(object, nullptr);
}

TEST(MonitorLogItemTest, CarriesACodecStrategy) {
  CodecStrategyMonitorLogItem item;
  item.SetString(10, "mac");
  item.SetCodecStrategy(2, "s", "t", "n", "v");
  item.SetCodecStrategy(4, "x", "x", "x", "x");  // of nobody
  EXPECT_EQ(item.GetText(),
            R"({"client_os":"mac","client_type":"Phone","event":"Codec Strategy","name":"n",)"
            R"("strategy":"s","type":"t","value":"v"})"
            "\n");
}

TEST(MonitorLogItemTest, PutsFieldsAndContextsIntoATrackerRow) {
  MonitorLogItem item;
  EXPECT_EQ(item.GetLogLine(), "");
  item.SetString(160, "no key");
  item.SetInt(162, 5);
  item.SetString(168, "ue");
  item.SetString(2, "QURO");
  item.SetObjectArray(204, std::vector<IMonitorLogItem::Object>(1));
  EXPECT_EQ(item.GetLogLine(),
            R"({"cx":"{\"data\":null,\"schema\":\"iglu:com.snowplowanalytics.snowplow/contexts/)"
            R"(jsonschema/1-0-1\"}\n","e":"ue"})");

  std::vector<IMonitorLogItem::Object> two;
  for (int i = 0; i < 2; ++i) two.emplace_back(QuroSnowplowUtils::createObject(ObjectID(126)));
  item.SetObjectArray(203, std::move(two));
  EXPECT_THAT(
      item.GetLogLine(),
      testing::MatchesRegex(
          R"re(\{"co":"\{\\"data\\":\[\{\\"data\\":.*\}\,\{\\"data\\":.*\}\],\\"schema\\":.*)re"));
}

TEST(MonitorLogNamesTest, HasARunOfNumbersForEachKind) {
  const struct {
    std::string_view (*name)(int32_t);
    int32_t number;
    std::string_view text;
  } names[] = {
      {ClientTypeName, 3, "Clips"},
      {ClientTypeName, 4, ""},
      {EventLocationName, 66, "Recorder"},
      {EventName, 252, "In Meeting AI Consent Prompt Dialog Free"},
      {SubEventName, 266, "Closed"},
      {SubEventName, 267, ""},
      {SubEventName, 2526, "Msg Thread heartbeat"},
      {SubEventName, 2527, ""},
      {SubEventName, 3307, "Download File handler"},
      {SubEventName, INT32_MIN, ""},
      {ValueKeyName, 159, "content"},
      {ValueKeyName, 2016, "chat_domain_type"},
      {TrackerFieldName, 161, "tna"},
      {TrackerFieldName, 204, "cx"},
  };
  for (const auto& [name, number, text] : names) EXPECT_EQ(name(number), text) << number;
}

}  // namespace
}  // namespace NV_webservice
