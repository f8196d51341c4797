#include <dirent.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>

#include "bus_messages.h"
#include "host/module_host.h"
#include "net_diagnostic.h"
#include "web_service_api.h"

namespace {

int CountFolder(const char* path) {
  int count = 0;
  DIR* folder = opendir(path);
  while (readdir(folder)) ++count;
  closedir(folder);
  return count;
}
int OpenDescriptors() {
  return CountFolder("/proc/self/fd");
}
int Threads() {
  return CountFolder("/proc/self/task");
}

}  // namespace

TEST(Module, AnswersItsHost) {
  ModuleHost module;
  ASSERT_TRUE(module) << module.Error();
  EXPECT_STREQ(module.Client().GetModuleName(), "com.Norvane.module.WebService");
  EXPECT_EQ(module.Find<int(void*)>("TermModule")(nullptr), -1);
  EXPECT_NE(module.Find<void*()>("_ZN4qNet10InitModuleEv"), nullptr) << "the network module alone";

  EXPECT_NE(module.Query<IqWebServiceNetDiagnostic>(kNetDiagnostic), nullptr);
  EXPECT_EQ(module.Client().QueryInterface(""), nullptr);
  EXPECT_EQ(module.Client().QueryInterface(nullptr), nullptr);
  auto* const api = module.Query<INVWebServiceAPI>(kWebServiceAPI);
  ASSERT_NE(api, nullptr);
  EXPECT_EQ(api->GetPlatformProductName(), "Mac.Quro");
}

TEST(Module, ReadsBusMessages) {
  ModuleHost module;
  ASSERT_TRUE(module);
  const char* const networkState = CNVMBMessage_NotifyNetworkStateChanged::kName;
  EXPECT_EQ(module.Send(static_cast<const char*>(nullptr)), 4u);
  EXPECT_EQ(module.Send(networkState), 7u) << "no body";
  EXPECT_EQ(module.Send("com.quro.app.mainboard.networkstate"), 0u) << "unknown name";
  EXPECT_EQ(module.Send(CNVMBMessage_NotifyNetworkStateChanged()), 0u);
  EXPECT_EQ(module.Send(CNVMBMessage_NotifyAppActive()), 0u);
  EXPECT_EQ(module.Send(CNVMBMessage_NotifyAppInActive()), 0u);
}

TEST(Module, IsUnloadedWhenItsHostClosesIt) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "sanitizers need it until the end";
#endif
  const auto isLoaded = [] {
    std::string maps;
    std::getline(std::ifstream("/proc/self/maps"), maps, '\0');
    return maps.find(MODULE_FILE) != maps.npos;
  };
  {
    ModuleHost module;
    ASSERT_TRUE(module);
    module.Send(kNotifyAfterInit);
    module.Tick();
    EXPECT_TRUE(isLoaded());
  }
  EXPECT_FALSE(isLoaded());
}

TEST(Module, LeavesNothingBehind) {
  const auto round = [](int i) {
    ModuleHost module;
    ASSERT_TRUE(module);
    module.Send(kNotifyAfterInit);
    module.Tick();
    if (i % 3 == 0) return;  // a host that ends in a hurry
    module.Send(kNotifyBeforeTerm);
    if (i % 3 == 1) module.Send(kNotifyBeforeTerm);
  };
  round(0);  // libraries keep some descriptors for good
  const int descriptors = OpenDescriptors(), threads = Threads();
  for (int i = 0; i < 100; ++i) round(i);
  EXPECT_EQ(OpenDescriptors(), descriptors);
  // The system lists a thread for a moment after it was joined.
  for (int i = 0; i < 60'000 && Threads() > threads; ++i) usleep(1000);
  EXPECT_LE(Threads(), threads);
}
