#include <fstream>

#include "platform/stores.h"
#include "telemetry/object_id.h"
#include "tests/monitor_log/log_channel.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace NV_webservice {
namespace {

using MonitorLogIntakeTest = MonitorLogTest;

constexpr auto kEvent = QuroSnowplow::ObjectID_quro_performance_MacPerformance;

TEST_F(MonitorLogIntakeTest, TakesWhatIsConfigured) {
  const auto accepts = [&](LogChannel& channel, const char* location, const char* type = "Chat",
                           const char* event = "SendLogs") {
    auto item = channel->CreateLogItem();
    item->SetEvent(type, location, event, "");
    return channel->AddLogItem(std::move(item), 3);
  };
  const auto configure = [&](const char* text) {
    std::ofstream(m_folder / "monitorlogconfig.json") << text;
  };

  LogChannel first(m_hub, nullptr, m_protector);
  EXPECT_TRUE(accepts(first, "Recorder"));
  EXPECT_FALSE(accepts(first, "Meeting"));
  EXPECT_FALSE(accepts(first, "Recorder", "Phone"));
  EXPECT_FALSE(accepts(first, "Recorder", "Chat", "Meeting"));
  EXPECT_FALSE(first->AddLogItem(nullptr, 1));
  EXPECT_EQ(std::filesystem::file_size(m_folder / "monitorlogconfig.json"), 223u);

  LogChannel second(m_hub, nullptr, m_protector);
  for (const char* const broken : {"", "{", "[]", R"({"records":{}})"}) {
    configure(broken);
    EXPECT_FALSE(accepts(second, "Recorder")) << broken;
  }
  configure(R"({"records":[5,{"type":"Chat","event":6},{"location":"X"},{"event":"SendLogs"}]})");
  EXPECT_TRUE(accepts(second, "X"));
  EXPECT_FALSE(accepts(second, "Recorder"));
}

TEST_F(MonitorLogIntakeTest, ObeysTheSwitchOfItsChannel) {
  const struct {
    MonitorLogChannel channel;
    int32_t monitorLogOff, imPerfLogOff;
    bool accepts;
  } cases[] = {{kGeneralChannel, 0, 1, true},
               {kGeneralChannel, 1, 0, false},
               {kPhoneChannel, 1, 1, true},
               {kChatPerformanceChannel, 1, 0, true},
               {kChatPerformanceChannel, 0, 1, false}};
  for (const auto& [number, monitorLogOff, imPerfLogOff, accepts] : cases) {
    m_hub.config.m_monitorLogOff = monitorLogOff;
    m_hub.config.m_imPerfLogOff = imPerfLogOff;
    LogChannel channel(m_hub, nullptr, m_protector, number);
    EXPECT_EQ(channel.Add("a"), accepts) << number;
  }
}

TEST_F(MonitorLogIntakeTest, KeepsEqualItemsOnceButEveryTelemetryMark) {
  LogChannel channel(m_hub, &m_server, m_protector);
  channel.Beat();
  EXPECT_TRUE(channel.Add("a"));
  EXPECT_TRUE(channel.Add("a"));
  for (int i = 0; i < 2; ++i) {
    auto item = channel->CreateLogItem();
    item->SetEvent("Chat", "ChatTelemetries", "ChatTelemetries", "");
    item->SetBool(170, true);
    EXPECT_TRUE(channel->AddLogItem(std::move(item), 3));
  }
  Wait(1800);
  channel.Beat();
  ASSERT_EQ(m_server.uploads.size(), 1u);
  EXPECT_THAT(m_server.uploads[0].text, testing::MatchesRegex("\\{[^\n]*\\}\nnull\nnull\n"));
}

TEST_F(MonitorLogIntakeTest, UploadsTelemetryAsOnePayload) {
  LogChannel channel(m_hub, &m_server, m_protector, kClientTelemetry);
  QuroMonitorLogSampling sampling;
  channel->InitWith(&m_server, m_hub, m_protector, &sampling);
  const auto add = [&] {
    auto item = channel->CreateLogItem();
    item->SetString(168, "ue");
    item->SetObject(201, channel->CreateSnowplowObject(kEvent));
    return channel->AddLogItem(std::move(item), 1);
  };
  EXPECT_TRUE(add());
  EXPECT_TRUE(m_server.uploads.empty()) << "telemetry is never urgent";
  Wait(120);
  channel.Beat();
  ASSERT_EQ(m_server.uploads.size(), 1u);
  EXPECT_EQ(m_server.uploads[0].text,
            R"({"data":[{"e":"ue","ue_pr":"{\"data\":{\"data\":{\"data_collection_flag\":1,)"
            R"(\"is_required_event\":false,\"sampling_config_version\":\"\",\"sampling_rate\":1.0,)"
            R"(\"when_collection_toggle_off_action\":\"unmasked\"},\"schema\":)"
            R"(\"iglu:us.quro.quro_performance/MacPerformance/jsonschema/1-0-0\"},\"schema\":)"
            R"(\"iglu:com.snowplowanalytics.snowplow/unstruct_event/jsonschema/1-0-0\"}\n"}],)"
            R"("schema":"iglu:com.snowplowanalytics.snowplow/payload_data/jsonschema/1-0-4"})"
            "\n");

  m_server.Answer(0, "no JSON");  // the status alone counts here
  add();
  add();
  Wait(120);
  channel.Beat();
  ASSERT_EQ(m_server.uploads.size(), 2u);
  Json::Value payload;
  ASSERT_TRUE(Welm::ParseJson(m_server.uploads[1].text, payload));
  EXPECT_EQ(payload["data"].size(), 2u);
}

TEST_F(MonitorLogIntakeTest, TakesOnlyRequiredEventsWhileNothingMayBeCollected) {
  LogChannel channel(m_hub, &m_server, m_protector, kMeetingTelemetry);
  const auto add = [&](bool isRequired) {
    auto item = channel->CreateLogItem();
    auto event = channel->CreateSnowplowObject(kEvent);
    event->set_is_required_event(isRequired);
    item->SetObject(201, std::move(event));
    std::vector<IMonitorLogItem::Object> contexts;
    contexts.push_back(channel->CreateSnowplowObject(kEvent));
    item->SetObjectArray(203, std::move(contexts));
    return channel->AddLogItem(std::move(item), 0);
  };
  EXPECT_FALSE(channel->AddLogItem(channel->CreateLogItem(), 0)) << "without an event";
  m_hub.config.m_collectionOn = 0;
  EXPECT_FALSE(add(false));
  EXPECT_TRUE(add(true));
  m_hub.config.m_url = "";
  EXPECT_FALSE(add(true));

  Wait(120);
  channel.Beat();
  ASSERT_EQ(m_server.uploads.size(), 1u);
  const std::string& payload = m_server.uploads[0].text;
  const size_t event = payload.find(R"("ue_pr":)");
  for (const std::string& field : {payload.substr(0, event), payload.substr(event)}) {
    EXPECT_THAT(field, HasSubstr(R"(\"data_collection_flag\":0,\"is_required_event\":true)"));
    EXPECT_THAT(field, HasSubstr(R"(\"when_collection_toggle_off_action\":\"unmasked\")"));
  }
}

TEST_F(MonitorLogIntakeTest, HashesIdentifiersAsLongAsItLives) {
  const auto crypt = QuroSnowplow::QuroSnowplowUtils::currentCrypt;
  auto first = std::make_unique<LogChannel>(m_hub, nullptr, m_protector);
  auto second = std::make_unique<LogChannel>(m_hub, nullptr, m_protector);
  first.reset();
  ASSERT_NE(crypt(), nullptr);
  EXPECT_EQ(crypt()->hash("a", "b"), "ab");
  EXPECT_EQ(crypt()->hash("a", ""), "") << "the clear text";
  second.reset();
  EXPECT_EQ(crypt(), nullptr);
}

}  // namespace
}  // namespace NV_webservice
