/*
 * Checks which rate an event gets from a sampling configuration and how that configuration travels
 * between objects. Config builds a message, an update hands it to a sampling object, and Apply
 * reads the resulting rate back from the JSON of a real event. The later tests pass the
 * configuration on through the saved store, the policy value 73 in memory and a text for another
 * process. Each test has a data folder of its own, so nothing saved by one reaches the next.
 */
#include "telemetry/monitor_log/quro_monitor_log_sampling.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <response.pb.h>

#include "platform/host.h"
#include "platform/settings.h"
#include "platform/stores.h"
#include "telemetry/chat.h"
#include "telemetry/object_id.h"
#include "tests/support/temp_folder.h"

namespace NV_webservice {
namespace {

using Message = QuroMonitorLogSampling::Message;

class SamplingTest : public testing::Test {
 protected:
  SamplingTest() {
    Welm::HostData data;
    data.dataFolder = m_folder.Path();
    Welm::StartHost(data);
  }
  // Runs before m_folder is destroyed, so the host leaves the folder while it still exists.
  ~SamplingTest() override { Welm::StartHost({}); }

  // Puts all items into one exception for ChatInteract, in the given order. Without items there is
  // no exception at all and the general rate decides.
  static Message Config(float rate, int hash, std::vector<std::string> items = {}) {
    Message message;
    message.set_version("2");
    message.set_userrate(rate);
    message.set_ratehash(hash);
    if (items.empty()) return message;
    auto* const exception = message.add_exceptions();
    exception->set_eventname("us.quro.CHAT.ChatInteract");
    for (const std::string& item : items) exception->add_items(item);
    return message;
  }

  /// The rate that the event says, and "!" when it is dropped.
  static std::string Apply(QuroMonitorLogSampling& sampling) {
    const std::unique_ptr<QuroSnowplow::ISnowplowObject> event(
        QuroSnowplow::QuroSnowplowUtils::createObject(QuroSnowplow::ObjectID_chat_ChatInteract));
    static_cast<QuroSnowplow::IQS_chat_ChatInteract*>(event.get())->set_event_type("clicked");
    const bool isCollected = sampling.ApplySampling(event.get());
    std::string text;
    QuroSnowplow::QuroSnowplowUtils::queryJsonSerialObject(event.get())->writeJson(text);
    const std::string name = "\"sampling_rate\":";
    const size_t start = text.find(name) + name.size();
    return text.substr(start, text.find(',', start) - start) + (isCollected ? "" : "!");
  }

  TempFolder m_folder;
};

TEST_F(SamplingTest, DecidesByRateAndException) {
  // With rate 0.1 the hash 9 is kept and 10 is dropped; with 0.25 the hash 24 is kept. An
  // exception overrides the general rate if its key matches or it has none, and "x" alone does not
  // match "clicked". A negative rate drops the event in an item without a key, but gives 1.0 in
  // the matching keyed item. One item that is no JSON voids the readable one beside it, so the
  // general rate 0 counts.
  const struct {
    Message config;
    const char* rate;
  } cases[] = {
      {Message(), "1.0"},  // no version, so no configuration
      {Config(0.1f, 10), "0!"},
      {Config(0.1f, 9), "0.10000000149011612"},
      {Config(0.25f, 24), "0.25"},
      {Config(0, 50, {R"({"user_rate":1})"}), "1.0"},
      {Config(1, 50, {R"({"user_rate":-1})", R"({"user_rate":1})"}), "0!"},
      {Config(0, 50, {R"({"key":"event_type","values":["x",5,"clicked"],"user_rate":0.75})"}),
       "0.75"},
      {Config(0, 50, {R"({"key":"event_type","values":["x"],"user_rate":1})"}), "0!"},
      {Config(
           1, 50,
           {R"({"key":"event_type","values":["clicked"],"user_rate":-1})", R"({"user_rate":0})"}),
       "1.0"},
      {Config(0, 50, {R"({"key":"event_type","values":["clicked"]})", R"({"user_rate":1})"}),
       "1.0"},
      {Config(0, 50, {R"({"user_rate":1})", "no JSON"}), "0!"},
  };
  for (const auto& [config, rate] : cases) {
    SCOPED_TRACE(&config - &cases[0].config);
    // A new object for each case, so that no configuration carries over.
    QuroMonitorLogSampling sampling;
    sampling.UpdateSamplingConfig(config, true, true);
    EXPECT_EQ(Apply(sampling), rate);
  }
}

TEST_F(SamplingTest, ReachesTheNextStartAndOtherProcesses) {
  const Message config =
      Config(0, 50, {R"({"key":"event_type","values":["clicked",true,3,0.5],"user_rate":0.75})"});
  Welm::CStringT text;
  {
    QuroMonitorLogSampling sampling;
    EXPECT_FALSE(sampling.GetSamplingConfig(text));
    EXPECT_TRUE(sampling.UpdateAndSaveSamplingConfig(config, true, true));
    EXPECT_TRUE(sampling.GetSamplingConfig(text));
    EXPECT_FALSE(sampling.UpdateSamplingConfig(Config(1, 0), true, false)) << "without force";
  }
  EXPECT_EQ(Welm::QueryStringPolicyValueFromMemory(73), text);

  // Empties the value in memory, so that the text expected below can only come from what was
  // saved.
  Welm::UpdateUserSettingAsString(73, "");
  QuroMonitorLogSampling next;
  next.LoadSamplingConfig();
  EXPECT_EQ(Welm::QueryStringPolicyValueFromMemory(73), text);
  EXPECT_EQ(Apply(next), "0.75");
  Welm::CStringT again;
  EXPECT_TRUE(next.GetSamplingConfig(again));
  EXPECT_EQ(again, text);

  QuroMonitorLogSampling other;
  // Stands for another process, which gets the configuration as text. An unreadable text and a
  // repeated one both return false, and the repeated one leaves the rate as it was.
  other.SetMainProcess(false);
  EXPECT_FALSE(other.UpdateSamplingConfigFromBase64("?", false, false));
  EXPECT_TRUE(other.UpdateSamplingConfigFromBase64(text, false, false));
  EXPECT_FALSE(other.UpdateSamplingConfigFromBase64(text, false, false)) << "nothing new";
  EXPECT_EQ(Apply(other), "0.75");
  EXPECT_TRUE(other.GetVersion(again));
  EXPECT_EQ(again, "2");

  EXPECT_FALSE(next.UpdateSamplingConfig(Message(), true, true)) << "a reply that says nothing";
  EXPECT_EQ(Apply(next), "0.75");
  EXPECT_TRUE(next.UpdateSamplingConfig(Config(0, 50), true, true));
  EXPECT_EQ(Apply(next), "0!") << "the exceptions have gone";
}

TEST_F(SamplingTest, IsNotBlockedByAStoredTextThatIsNoConfiguration) {
  Welm::GetQuroAppPropDataApi()->Write("com.quro.data.telemetry.sampling.config", "{\"version\":");
  QuroMonitorLogSampling sampling;
  sampling.LoadSamplingConfig();
  // Without force an update is refused once a configuration is there, as the test above shows.
  // That this one succeeds proves that the broken text did not count as one.
  EXPECT_TRUE(sampling.UpdateSamplingConfig(Config(0, 50), true, false));
  EXPECT_EQ(Apply(sampling), "0!");
}

}  // namespace
}  // namespace NV_webservice
