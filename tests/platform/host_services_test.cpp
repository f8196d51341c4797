#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <thread>

#include "platform/capabilities.h"
#include "platform/deployment.h"
#include "platform/files.h"
#include "platform/host.h"
#include "platform/host_lists.h"
#include "platform/host_port.h"
#include "platform/log.h"
#include "platform/machine.h"
#include "platform/perf.h"
#include "platform/stores.h"
#include "platform/worker.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_clock.h"

using Welm::CStringT;

class HostServices : public testing::Test {
 protected:
  void SetUp() override { Start(); }
  void TearDown() override { Welm::StartHost({}); }

  void Start() {
    Welm::HostData data;
    data.dataFolder = m_folder / "data";
    data.logFolder = m_folder / "log";
    data.temporaryFolder = m_folder / "tmp";
    data.allowedFolders = {m_folder / "allowed"};
    data.machineIdFile = m_folder / "machine-id";
    data.settings[{"QuroChat", "conf.webserver"}] = "w.example";
    Welm::StartHost(data);
  }

  TempFolder m_folder;
};

TEST_F(HostServices, PropertiesAreKeptPrivateAndLast) {
  const CStringT value("ü\n\"{}");
  ASSERT_TRUE(Welm::GetQuroAppPropDataApi()->Write("key", value));
  Start();
  EXPECT_EQ(Welm::GetQuroAppPropDataApi()->Read("key"), value);
  struct stat status;
  ASSERT_EQ(stat((m_folder / "data/properties.json").c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0600u);
  ASSERT_EQ(stat((m_folder / "data").c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0700u);
  EXPECT_EQ(Welm::FindQuroAppPropData(1), nullptr);
}

TEST_F(HostServices, FoldersAreMadeAndStayWhereTheyWere) {
  const auto before = std::filesystem::current_path();
  std::filesystem::current_path(m_folder.Path());
  Welm::StartHost({.dataFolder = "new/share/data"});
  std::filesystem::current_path(before);
  EXPECT_TRUE(Welm::GetQuroAppPropDataApi()->Write("key", "value"));
  EXPECT_TRUE(std::filesystem::exists(m_folder / "new/share/data/properties.json"));
  EXPECT_TRUE(Welm::welm_safe_path(Welm::Host().dataFolder + "/file"));
}

TEST_F(HostServices, TwoProcessesShareTheProperties) {
  constexpr int kKeys = 200;
  const auto writeKeys = [](const std::string& prefix) {
    bool written = true;
    for (int i = 0; i < kKeys; ++i) {
      written &= Welm::GetQuroAppPropDataApi()->Write((prefix + std::to_string(i)).c_str(), i);
    }
    return written;
  };
  const pid_t child = fork();
  if (child == 0) _exit(writeKeys("child") ? 0 : 1);
  EXPECT_TRUE(writeKeys("parent"));
  int status = 1;
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);

  for (const std::string prefix : {"child", "parent"}) {
    for (int i = 0; i < kKeys; ++i) {
      const std::string key = prefix + std::to_string(i);
      ASSERT_EQ(Welm::GetQuroAppPropDataApi()->Read(key.c_str()), std::to_string(i)) << key;
    }
  }
}

TEST_F(HostServices, AValueIsMadeOnce) {
  std::atomic<int> made = 0;
  std::vector<CStringT> got(8);
  std::vector<std::thread> threads;
  for (CStringT& value : got) {
    threads.emplace_back([&] {
      Welm::PropertyStore store(m_folder / "data/properties.json");  // as another process has it
      value = store.ReadOrMake("id", "QuroChat", [&] { return CStringT(std::to_string(++made)); });
    });
  }
  for (auto& thread : threads) thread.join();
  EXPECT_EQ(made, 1);
  EXPECT_EQ(got, std::vector<CStringT>(8, "1"));
}

TEST_F(HostServices, SettingsAndPolicies) {
  CStringT text = "before";
  EXPECT_FALSE(Welm::GetAppContext()->Read("none", text));
  EXPECT_TRUE(Welm::GetAppContext()->Read("conf.webserver", text));
  EXPECT_EQ(text, "w.example");

  EXPECT_FALSE(Welm::QueryStringPolicyValueFromMemory(6, text));
  Welm::SetPolicy(6, "");
  EXPECT_TRUE(Welm::QueryStringPolicyValueFromMemory(6, text)) << "an empty policy is set";
  for (const auto& [policy, isOn] : {std::pair("1", true), {"true", true}, {"0", false}}) {
    bool value = !isOn;
    Welm::SetPolicy(6, policy);
    EXPECT_TRUE(Welm::QueryBooleanPolicyValueFromMemory(6, value));
    EXPECT_EQ(value, isOn) << policy;
  }
  Welm::ClearPolicy(6);
}

TEST_F(HostServices, DeploymentValues) {
  std::ofstream(m_folder / "d.json")
      << R"({"web":{"host":"w.example","domains":["a","b",3]},"n":5})";
  ASSERT_TRUE(Welm::LoadDeployment(m_folder / "d.json"));
  EXPECT_EQ(Welm::DeploymentText("web", "host"), "w.example");
  EXPECT_EQ(Welm::DeploymentList("web", "domains"), (std::vector<CStringT>{"a", "b"}));
  EXPECT_EQ(Welm::DeploymentText("web", "domains"), "");
  EXPECT_EQ(Welm::DeploymentText("n", "host"), "");
  std::ofstream(m_folder / "list.json") << "[1]";
  EXPECT_FALSE(Welm::LoadDeployment(m_folder / "list.json"));
  EXPECT_FALSE(Welm::LoadDeployment(m_folder / "missing"));
  EXPECT_EQ(Welm::DeploymentText("web", "host"), "");
}

TEST_F(HostServices, FingerprintHidesTheMachineId) {
  CStringT fingerprint;
  EXPECT_FALSE(Welm::GetHardwareFingerprint(fingerprint));
  std::ofstream(m_folder / "machine-id") << "\n";
  EXPECT_FALSE(Welm::GetHardwareFingerprint(fingerprint)) << "all such machines would be one";
  const std::string id = "0123456789abcdef0123456789abcdef";
  std::ofstream(m_folder / "machine-id") << id << "\n";
  ASSERT_TRUE(Welm::GetHardwareFingerprint(fingerprint));
  EXPECT_EQ(fingerprint.size(), 64u);
  EXPECT_EQ(fingerprint.find(id.substr(0, 8)), fingerprint.npos);
}

TEST_F(HostServices, SafePaths) {
  const std::string data = m_folder / "data";
  symlink("/etc", (data + "/link").c_str());
  for (const char* folder : {"data/folder", "data-beside", "allowed"}) {
    mkdir((m_folder / folder).c_str(), 0700);
  }
  setenv("HOME", data.c_str(), 1);
  const struct {
    std::string path;
    bool safe;
  } cases[] = {
      {data + "/file", true},
      {data + "/folder/new", true},
      {data + "/folder", false},
      {data + "/../file", false},
      {data + "/link/x", false},
      {"/etc/passwd", false},
      {"relative", false},
      {data + "/none/x", false},
      {data + "/..", false},
      {data + "-beside/x", false},
      {m_folder / "log/x", true},
      {m_folder / "allowed/x", true},
      {data + std::string("/a\0b", 4), false},
  };
  for (const auto& c : cases) EXPECT_EQ(Welm::welm_safe_path(c.path), c.safe) << c.path;
}

TEST_F(HostServices, TheLogKeepsTheNewestLinesAndAFile) {
  const auto readFile = [&] {
    std::string file;
    EXPECT_TRUE(Welm::ReadFile(m_folder / "log/webservice.log", file));
    return file;
  };
  Welm::ResetLog();
  Welm::Log(Welm::LogLevel::Warning, "[Test] n = ", 5, ", size = ", 2e6, ", yes = ", true);
  EXPECT_TRUE(readFile().ends_with("yes = true\n")) << "warnings outlive a crash";
  Welm::LogFrom(3, Welm::LogLevel::Info, "of module 3");
  EXPECT_NE(Welm::DumpLog().find("WARNING [Test] n = 5, size = 2000000, yes = true\n"),
            std::string::npos);
  EXPECT_EQ(Welm::DumpLog(3).find("[Test]"), std::string::npos);
  EXPECT_NE(Welm::DumpLog(3).find("of module 3"), std::string::npos);

  Start();
  EXPECT_TRUE(readFile().ends_with(Welm::DumpLog())) << "also after a restart";

  const std::string line(1900, 'x');
  for (int i = 0; i < 12000; ++i) Welm::Log(Welm::LogLevel::Info, i, line);
  EXPECT_LT(readFile().size(), 5u << 20) << "the next file has begun";
  EXPECT_GE(std::filesystem::file_size(m_folder / "log/webservice.log.old"), 20u << 20);
  const std::string dump = Welm::DumpLog();
  EXPECT_LE(dump.size(), 8u << 20);
  EXPECT_GT(dump.size(), 7u << 20);
  int number = 12000;
  for (size_t end = dump.size(); end > 0; end = dump.rfind('\n', end - 2) + 1) {
    const std::string text = "INFO " + std::to_string(--number) + line + "\n";
    ASSERT_TRUE(std::string_view(dump).substr(0, end).ends_with(text)) << number;
  }

  // Another process of the client begins the next file.
  std::filesystem::resize_file(m_folder / "log/webservice.log", 20 << 20);
  std::filesystem::rename(m_folder / "log/webservice.log", m_folder / "log/webservice.log.old");
  Welm::Log(Welm::LogLevel::Warning, "of this one");
  EXPECT_TRUE(readFile().ends_with("of this one\n"));
  Welm::ResetLog();
}

TEST_F(HostServices, LinesOfTheLogTellTheirTime) {
  TestClock clock(Welm::Time::FromExploded(true, {.year = 2026,
                                                  .month = 12,
                                                  .day_of_month = 22,
                                                  .hour = 18,
                                                  .minute = 46,
                                                  .second = 15,
                                                  .millisecond = 987}));
  Welm::ResetLog();
  Welm::Log(Welm::LogLevel::Info, "first");
  uint64_t end = 0;
  EXPECT_EQ(Welm::DumpLog(&end), "2026-12-22 18:46:15.987 INFO first\n");
  clock.Advance(Welm::TimeDelta::FromMilliseconds(36));
  Welm::Log(Welm::LogLevel::Info, "second");
  Welm::ResetLog(end);
  EXPECT_EQ(Welm::DumpLog(), "2026-12-22 18:46:16.023 INFO second\n") << "logged since";
  Welm::ResetLog();
}

TEST(Worker, DoesOneThingAfterTheOther) {
  Welm::Worker worker;
  EXPECT_FALSE(worker.Post([] {}));
  ASSERT_TRUE(worker.Start());
  EXPECT_TRUE(worker.Start()) << "it runs already";
  Welm::MessageLoop loop;
  std::vector<int> order;
  for (int i = 0; i < 100; ++i) {
    worker.Post([&order, i] { order.push_back(i); }, [&order] { order.push_back(-1); }, &loop);
  }
  worker.Stop();
  worker.Stop();
  EXPECT_EQ(order.size(), 100u) << "what was posted is finished";
  EXPECT_TRUE(std::is_sorted(order.begin(), order.end()));
  loop.Drain();
  loop.Drain();
  EXPECT_EQ(order.size(), 200u) << "once each";
}

TEST(Capabilities, AreOneHexadecimalNumber) {
  static const std::vector<uint32_t> above64 = {65};
  qNetUtils_InitDefaultClientCap([]() -> const std::vector<uint32_t>& { return above64; });
  qNetUtils_InitClientCapCurrent(0x73318A97534057B7);
  EXPECT_EQ(qNetUtils_GetDefaultClientCap(), "173318A97534057B7");
  qNetUtils_RemoveCapFromClientCapMap(65);
  for (const uint32_t capability : {4, 0, 5000}) qNetUtils_AddCapToClientCapMap(capability);
  EXPECT_EQ(qNetUtils_GetDefaultClientCap(), "73318A97534057BF");
  qNetUtils_UnitDefaultClientCap();
  EXPECT_EQ(qNetUtils_GetDefaultClientCap(), "");
}

TEST(HostLists, MatchAddressesAndPatterns) {
  const struct {
    const char *host, *list;
    bool address, pattern;
  } cases[] = {
      {"10.1.2.3", "192.168.0.0/16; 10.0.0.0/8", true, false},
      {"10.1.2.3", "10.1.0.0/255.255.0.0", true, false},
      {"10.1.2.3", "10.1.2.3", true, true},
      {"a.Intern.example", "*.intern.EXAMPLE", false, true},
      {"example", "*.example;;", false, false},
      {"10.1.2.3", "0.0.0.0/33", false, false},
      {"10.1.2.3", "0.0.0.0/0", true, false},
      {"10.1.2.3", "x/0", false, false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(ipv4_match_mask_list(c.host, c.list), c.address) << c.host << " " << c.list;
    EXPECT_EQ(regex_match_pattern_list(c.host, c.list), c.pattern) << c.host << " " << c.list;
  }
}

TEST(HostPort, PutsIPv6InBrackets) {
  EXPECT_EQ(FormatHostPort("::1", 8080), "[::1]:8080");
  EXPECT_EQ(FormatHostPort("10.0.0.1", 0), "10.0.0.1:0");
}

/// The scopes around the callback outlive the listener.
TEST(Perf, TheListenerMayLeaveWithinACallback) {
  struct Listener : Welm::IPerfListener {
    void OnScope(const char*, const char*, const Welm::PerfEvent&, const Welm::PerfNumbers&,
                 Welm::TimeDelta) override {
      Welm::SetPerfListener(nullptr);
      ++calls;
    }
    void OnStart(const Welm::PerfEvent&, const Welm::PerfTags&, const CStringT&) override {}
    void OnEnd(const Welm::PerfEvent&, const Welm::PerfTags&, const CStringT&) override {}
    void OnLogout() override {}
    int calls = 0;
  } listener;
  Welm::SetPerfListener(&listener);
  {
    CWelmPerfTelemetryStacks outer("webservice", "outer");
    CWelmPerfTelemetryStacks inner("webservice", "inner");
  }
  EXPECT_EQ(listener.calls, 1);
}

TEST(Perf, ScopesReachTheListener) {
  struct : Welm::IPerfListener {
    std::string seen;
    void OnScope(const char* module, const char* name, const Welm::PerfEvent& event,
                 const Welm::PerfNumbers& numbers, Welm::TimeDelta) override {
      seen += std::string(module) + "/" + name + "/" + std::to_string(event.fetch) + "/" +
              std::to_string(numbers.at(4)) + ";";
    }
    void OnStart(const Welm::PerfEvent&, const Welm::PerfTags&, const CStringT&) override {}
    void OnEnd(const Welm::PerfEvent&, const Welm::PerfTags&, const CStringT& id) override {
      seen += id;
    }
    void OnLogout() override {}
  } listener;
  Welm::SetPerfListener(&listener);
  {
    CWelmPerfTelemetryEventWStack scope("webservice", "tick", {.fetch = 3});
    scope.SetNumber(4, 20);
  }
  CWelmPerfTelemetry::AddPerfTelemetryEndWithID({}, {}, "id");
  Welm::SetPerfListener(nullptr);
  { CWelmPerfTelemetryStacks scope("webservice", "silent"); }
  EXPECT_EQ(listener.seen, "webservice/tick/3/20;id");
}
