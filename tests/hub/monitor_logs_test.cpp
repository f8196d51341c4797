// The monitor log as the host reaches it through the hub.
#include <fcntl.h>
#include <gmock/gmock.h>
#include <response.pb.h>

#include <filesystem>

#include "crypto/crypto_util_imp.h"
#include "platform/files.h"
#include "platform/json.h"
#include "platform/stores.h"
#include "qWebService/hub.h"
#include "telemetry/monitor_log/monitor_log_item.h"
#include "telemetry/monitor_log/monitor_log_stream.h"
#include "telemetry/object_id.h"
#include "tests/support/recording_host.h"
#include "tests/support/started_host.h"
#include "tests/support/test_clock.h"

using testing::HasSubstr;
using testing::MatchesRegex;
using Welm::CStringT;

namespace {

struct Hub : CNVWebService {
  using HubCore::context;
  using HubCore::user;
};

struct GuidHost : INVWebServiceHostApp {
  CStringT GetClientGUID() override { return "guid"; }
};

struct MonitorLogsTest : StartedHost {
  MonitorLogsTest() { hub.NotifyAfterInit(); }
  ~MonitorLogsTest() override { hub.NotifyBeforeTerm(); }

  std::string NewItem() {
    auto item = api.GetGeneralMonitorLogChannel()->CreateLogItem();
    item->SetEvent("A", "B", "");
    return static_cast<NV_webservice::MonitorLogItem&>(*item).GetText();
  }

  std::string Stored() {
    NV_webservice::QuroCryptoUtilImp protector;
    protector.SetProtectionSecrets("secret", "");
    std::string lines, texts;
    EXPECT_TRUE(Welm::ReadFile(m_folder / "data/imperfmonitorlog.bin", lines));
    for (const auto& text : NV_webservice::ReadFileLines(lines, protector)) texts += text;
    return texts;
  }

  TestClock clock{Welm::Time::FromTimeT(1709456707)};
  Hub hub;
  INVWebServiceAPI& api = hub;
};

}  // namespace

TEST_F(MonitorLogsTest, SaysInEachItemWhoAndWhen) {
  EXPECT_EQ(NewItem(),
            R"x({"client_os":"mac","client_type":"QURO","client_version":"6.1 (2)","event":"B",)x"
            R"x("event_loc":"A","event_time":"3/3/2024  9:5:7","sub_event":""})x"
            "\n");
  GuidHost app;
  hub.context.m_pAppInstance = &app;
  hub.user.id = "u";
  hub.user.accountId = "a";
  clock.Set(Welm::Time::FromTimeT(1735689599));
  EXPECT_EQ(NewItem(),
            R"x({"account_id":"a","client_os":"mac","client_type":"QURO",)x"
            R"x("client_version":"6.1 (2)","event":"B","event_loc":"A",)x"
            R"x("event_time":"12/31/2024 23:59:59","sub_event":"","user_id":"u","uuid":"guid"})x"
            "\n");
}

TEST_F(MonitorLogsTest, HasFiveChannels) {
  NV_webservice::IMonitorLogService* const channels[] = {
      api.GetGeneralMonitorLogChannel(), api.GetPhoneMonitorLogChannel(),
      api.GetIMPerfMonitorLogChannel(), api.GetMonitorLogChannel1(), api.GetMonitorLogChannel2()};
  EXPECT_EQ(std::set(std::begin(channels), std::end(channels)).size(), 5u);
  EXPECT_EQ(api.GetExtraMonitorLogChannel(), nullptr);

  // Of client type, location and event by their numbers; only the second may be logged.
  EXPECT_FALSE(api.LogMonitorEvent(1, 0, 0, 0, {}));
  EXPECT_TRUE(api.LogMonitorEvent(1, 59, 229, 0, {{149, "title"}}));
  api.SetCollectionOption(3, {.m_imPerfLogOff = 1});
  EXPECT_FALSE(api.LogMonitorEvent(1, 59, 229, 0, {{149, "another"}}));
  channels[0]->SetCollectorConfig(3, {});
  EXPECT_TRUE(api.LogMonitorEvent(1, 59, 229, 0, {{149, "another"}}));
}

TEST_F(MonitorLogsTest, KeepsWhatIsLoggedUntilTheEnd) {
  api.SetProtectionSecrets("secret", "");
  const std::string file = m_folder / "data/imperfmonitorlog.bin";
  std::string lines;
  for (const char* title : {"first", "last"}) {
    EXPECT_TRUE(api.LogMonitorEvent(1, 59, 229, 0, {{149, title}}));
    for (int i = 0; i < 1000 && lines.empty(); ++i) {
      clock.Advance(Welm::TimeDelta::FromMilliseconds(1));
      hub.OnIdle();
      Welm::ReadFile(file, lines);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }
  hub.NotifyBeforeTerm();
  EXPECT_THAT(Stored(), testing::AllOf(HasSubstr("\"first\""), HasSubstr("\"last\"")));
}

TEST_F(MonitorLogsTest, KeepsTheRestAlsoWhenAnotherProcessHasJustEnded) {
  Welm::File other(m_folder / "data/monitorlog.lock", O_RDWR | O_CREAT);
  ASSERT_TRUE(other.Lock(false));
  api.SetProtectionSecrets("secret", "");
  hub.OnIdle();
  EXPECT_TRUE(api.LogMonitorEvent(1, 59, 229, 0, {{149, "rest"}}));
  other.Close();
  hub.NotifyBeforeTerm();
  EXPECT_THAT(Stored(), HasSubstr("\"rest\""));
}

TEST_F(MonitorLogsTest, TakesOverASamplingOnlyWhenItMay) {
  const auto sampling = [](const char* version) {
    NV_webservice::QuroMonitorLogSampling other;
    NV_webservice::QuroMonitorLogSampling::Message message;
    message.set_version(version);
    message.set_userrate(0);
    message.set_accounttype(3);
    other.SetMainProcess(false);
    EXPECT_TRUE(other.UpdateSamplingConfig(message, false, true));
    CStringT text;
    EXPECT_TRUE(other.GetSamplingConfig(text));
    return text;
  };
  const auto stored = [&] {
    CStringT version;
    EXPECT_TRUE(api.GetTelemetrySamplingVersion(version));
    return version;
  };
  const auto takesAnEvent = [&] {
    auto& channel = *api.GetMonitorLogChannel1();
    auto item = channel.CreateLogItem();
    item->SetObject(
        201, channel.CreateSnowplowObject(QuroSnowplow::ObjectID_quro_performance_MacPerformance));
    return channel.AddLogItem(std::move(item), 0);
  };
  api.SetCollectionOption(NV_webservice::kClientTelemetry,
                          {.m_url = "collector.example", .m_collectionOn = 1});
  EXPECT_TRUE(takesAnEvent());
  EXPECT_TRUE(api.UpdateTelemetrySamplingConfig(sampling("1"), 0));
  EXPECT_FALSE(takesAnEvent());
  EXPECT_EQ(stored(), "1");
  int32_t accountType = 0;
  EXPECT_TRUE(api.GetTelemetrySamplingAccountType(accountType));
  EXPECT_EQ(accountType, 3);
  EXPECT_FALSE(api.UpdateTelemetrySamplingConfig(sampling("2"), 1)) << "keeps what it has";
  EXPECT_FALSE(api.UpdateTelemetrySamplingConfigEx(sampling("2"), 1, 0));
  EXPECT_TRUE(api.UpdateTelemetrySamplingConfigEx(sampling("2"), 0, 1));
  EXPECT_EQ(stored(), "1") << "not saved";
}

TEST_F(MonitorLogsTest, HashesUnderOneSeedForAllProcesses) {
  auto& channel = *api.GetMonitorLogChannel2();
  const CStringT seed = channel.GetHashSeed();
  EXPECT_THAT(seed, MatchesRegex("[0-9a-f]{32}"));
  Hub second;
  second.NotifyAfterInit();
  EXPECT_EQ(second.GetMonitorLogChannel1()->GetHashSeed(), seed);

  Welm::GetQuroAppPropDataApi()->Write("com.duve.hash.seed", "other");
  EXPECT_EQ(channel.GetHashSeed(), seed);
  channel.ReloadHashSeed();
  EXPECT_EQ(channel.GetHashSeed(), "other");

  // printf %s "keyvalue" | openssl dgst -sha256 -binary | base64
  EXPECT_EQ(QuroSnowplow::QuroSnowplowUtils::currentCrypt()->hash("value", "key"),
            "tL/nwx+0t80kXnSr");
  EXPECT_EQ(QuroSnowplow::QuroSnowplowUtils::currentCrypt()->hash("value", ""), "")
      << "anybody could find out the value";
}

TEST_F(MonitorLogsTest, SetsTheServerOfLogFiles) {
  auto& channel = *api.GetGeneralMonitorLogChannel();
  EXPECT_FALSE(channel.SetLogFilesHost(""));
  EXPECT_EQ(hub.user.logFilesServer, "");
  EXPECT_TRUE(channel.SetLogFilesHost("logs.example"));
  EXPECT_EQ(hub.user.logFilesServer, "https://logs.example");
}

TEST_F(MonitorLogsTest, LeavesItsFilesToOthersBeforeTheSignInAndAtTheEnd) {
  const auto isFree = [&] {
    Welm::File lock(m_folder / "data/monitorlog.lock", O_RDWR | O_CREAT);
    return lock.Lock(false);
  };
  hub.OnIdle();
  EXPECT_TRUE(isFree()) << "a process without the key has no use for them";
  api.SetProtectionSecrets("secret", "");
  clock.Advance(Welm::TimeDelta::FromSeconds(1));
  hub.OnIdle();
  EXPECT_FALSE(isFree());
  hub.NotifyBeforeTerm();
  hub.OnIdle();
  EXPECT_TRUE(isFree());
}

TEST(MonitorLogs, WithoutADataFolderNothingIsWritten) {
  Welm::StartHost({});
  {
    Hub hub;
    hub.NotifyAfterInit();
    INVWebServiceAPI& api = hub;
    auto* const channel = api.GetGeneralMonitorLogChannel();
    channel->AddLogItem(channel->CreateLogItem(), 1);
    hub.OnIdle();
  }
  for (const char* path : {"/monitorlog.lock", "/monitorlogconfig.json"}) {
    EXPECT_FALSE(std::filesystem::exists(path)) << path;
  }
}
