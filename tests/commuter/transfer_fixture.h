// An engine with its transfer library.
#pragma once

#include <filesystem>

#include "commuter/library.h"
#include "platform/files.h"
#include "platform/host.h"
#include "platform/stores.h"
#include "tests/httprequest/engine.h"
#include "tests/support/ranged_file.h"
#include "tests/support/temp_folder.h"
#include "tests/support/web_service.h"

/// One run of the program. Its end leaves transfers as they are.
struct TransferRun {
  explicit TransferRun(IProxyQuestions* proxies = nullptr) : engine(proxies, &library) {
    engine.runner->SetFlags(4);  // the library gets large transfers
  }

  commuter::TransferLibrary library;
  Engine engine;
};

inline std::unique_ptr<CHttpRequest> Download(const std::string& url, const std::string& target,
                                              int32_t type = 82) {
  auto request = std::make_unique<CHttpRequest>(type, url, target, 1);
  request->EnableGzip({.keepPartialFile = 1});
  return request;
}

inline std::unique_ptr<CHttpRequest> Upload(const std::string& url, const std::string& path) {
  auto request = std::make_unique<CHttpRequest>(81, url, kPost);
  request->AddFormFile("source", path, "text/plain");
  request->EnableResponseHeaders();
  request->SetUploadFileInfo({.channelType = 2,
                              .fileName = "file.bin",
                              .userJid = "ann@quro.example",
                              .shareJid = "chat@quro.example",
                              .formName = "source",
                              .contentType = "text/plain"});
  return request;
}

/// For tests that read or write what transfers remember.
inline std::string UseKnownTransferKey() {
  const std::string key = "0123456789abcdef0123456789abcdef";
  Welm::GetQuroAppPropDataApi()->Write("com.quro.commuter.enc.key", key);
  return key;
}

inline std::string BytesOf(const std::string& path) {
  std::string bytes;
  return Welm::ReadFile(path, bytes) ? bytes : "nothing";
}

/// For other threads than the engine's.
inline void WaitUntil(const std::function<bool()>& holds) {
  const auto end = std::chrono::steady_clock::now() + kLongestTestWait;
  while (!holds() && std::chrono::steady_clock::now() < end) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
}

/// Whether only that file is in the folder: no transfer has left anything.
inline bool IsAlone(const std::string& path) {
  const std::filesystem::directory_iterator entries(Welm::FolderOf(path));
  return std::distance(begin(entries), end(entries)) == 1 && std::filesystem::exists(path);
}

struct TransferTest : testing::Test {
  TransferTest() { Welm::StartHost({.dataFolder = home / "data"}); }
  ~TransferTest() override { Welm::StartHost({}); }

  /// Its answers read what tests keep in their fixtures.
  void TearDown() override { m_server.reset(); }

  TempFolder home, folder;

 private:
  std::unique_ptr<WebService> m_server = std::make_unique<WebService>();

 protected:
  WebService& web = *m_server;
};
