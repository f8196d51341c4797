// uses: commuter test_support
// A large download on two streams, synced and in place, against the command-line client: with a
// sync behind it, and without.
#include <fstream>
#include <iostream>
#include <stdexcept>

#include "bench/pairs.h"
#include "commuter/library.h"
#include "httprequest/http_request.h"
#include "httprequest/runner.h"
#include "platform/host.h"
#include "tests/support/file_server.h"

using namespace NV_webservice::httprequest;

namespace {

constexpr int kPairs = 5;
constexpr size_t kSize = 500'000'000;

struct Owner : INVHttpRequestRunnerSink {
  void OnRequestFinished(CHttpRequest*) override { finished = true; }
  bool GetSSLVerifyInfo(SSLVerifyInfo&, int32_t) override { return false; }
  bool finished = false;
};

void DownloadWithLibrary(const std::string& url, const std::string& path) {
  std::filesystem::remove(path);
  Owner owner;
  commuter::TransferLibrary library;
  CNVHttpRequestRunner runner({.sink = &owner, .transfers = &library});
  runner.SetFlags(4);
  CHttpRequest request(82, url, path, 1);
  request.EnableGzip({.keepPartialFile = 1});
  runner.AddRequest(&request, 1);
  while (!owner.finished) {
    runner.HeartBeat();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  if (!request.IsDownloadComplete()) throw std::runtime_error("the download failed");
}

void Run(const std::string& command) {
  if (system(command.c_str()) != 0) throw std::runtime_error("the command failed");
}

}  // namespace

int main() {
  const TempFolder folder;
  Welm::StartHost({.dataFolder = folder / "data"});
  FileServer server;
  const std::string block(1'000'000, 'x');
  std::ofstream file(server.Files() / "large", std::ios::binary);
  for (size_t size = 0; size < kSize; size += block.size()) file << block;
  file.close();

  const std::string path = folder / "large", url = server.Url("large", false);
  const std::string command = "rm -f " + path + " && curl -s -o " + path + " " + url;
  const auto ours = [&] { DownloadWithLibrary(url, path); };
  const auto synced = [&] { Run(command + " && sync -d " + path); };
  const auto unsynced = [&] { Run(command); };
  std::cout << "500 MB, synced and in place, take " << SecondsOf(ours) << " s. That is "
            << MedianRatio(kPairs, synced, ours)
            << " times as fast as the command with a sync, and "
            << MedianRatio(kPairs, unsynced, ours)
            << " times as fast as the command alone (medians of " << kPairs << " pairs).\n";
}
