// The request client as a module of its own.
#include "qNet/module_client.h"

#include <gtest/gtest.h>

#include <set>

#include "bus_messages.h"

TEST(NetModule, AnswersItsHost) {
  Welm::IWelmMessageQueueClient* const module = qNet::InitModule();
  EXPECT_STREQ(module->GetModuleName(), "com.quro.module.qNet");
  const char* const kKnown[] = {"qurous.class.IQNetAPI", "qurous.class.Internal.IQNetAPI",
                                "qurous.class.CLASS_ID_INVIdleHandler",
                                "qurous.class.AppListener.IQNetAPI",
                                "qurous.class.IMemLogEntryptor"};
  std::set<void*> interfaces;
  for (const char* id : kKnown) interfaces.insert(module->QueryInterface(id));
  EXPECT_EQ(interfaces.size(), std::size(kKnown));
  EXPECT_EQ(interfaces.count(nullptr), 0u);
  for (const char* id : {"qurous.class.iqnetapi", "", static_cast<const char*>(nullptr)}) {
    EXPECT_EQ(module->QueryInterface(id), nullptr);
  }

  EXPECT_EQ(module->SyncMessageReceived(nullptr, nullptr, nullptr), 4u);
  EXPECT_EQ(module->SyncMessageReceived("unknown", nullptr, nullptr), 0u);
  EXPECT_EQ(module->SyncMessageReceived(kNotifyAfterInit, nullptr, nullptr), 0u);
  const std::string noMessage = "?";
  EXPECT_EQ(module->SyncMessageReceived(CNVMBMessage_NotifyNetworkStateChanged::kName, nullptr,
                                        &noMessage),
            7u);
  static_cast<Welm::INVIdleHandler*>(module->QueryInterface("qurous.class.CLASS_ID_INVIdleHandler"))
      ->OnIdle();
  EXPECT_EQ(qNet::TermModule(module), 0) << "it has not been told to stop";
  EXPECT_EQ(qNet::TermModule(nullptr), -1);
}
