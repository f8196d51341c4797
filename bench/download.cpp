// uses: httprequest test_support
// A large download, synced and in place, against the command-line client followed by a sync.
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <iostream>

#include "httprequest/http_request.h"
#include "httprequest/runner.h"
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

template <class Work>
double SecondsOf(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void DownloadWithEngine(const std::string& url, const std::string& path) {
  Owner owner;
  CNVHttpRequestRunner runner({.sink = &owner});
  CHttpRequest request(96, url, path, 1);
  runner.AddRequest(&request, 1);
  while (!owner.finished) {
    runner.HeartBeat();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  if (!request.IsDownloadComplete()) throw std::runtime_error("the download failed");
}

void DownloadWithCommand(const std::string& url, const std::string& path) {
  const std::string command = "curl -s -o " + path + " " + url + " && sync -d " + path;
  if (system(command.c_str()) != 0) throw std::runtime_error("the command failed");
}

}  // namespace

int main() {
  FileServer server;
  const std::string block(1'000'000, 'x');
  std::ofstream file(server.Files() / "large", std::ios::binary);
  for (size_t size = 0; size < kSize; size += block.size()) file << block;
  file.close();

  const TempFolder folder;
  const std::string path = folder / "large", url = server.Url("large", false);
  std::vector<double> ratios;
  for (int i = 0; i < kPairs; ++i) {
    std::filesystem::remove(path);
    const double command = SecondsOf([&] { DownloadWithCommand(url, path); });
    std::filesystem::remove(path);
    const double engine = SecondsOf([&] { DownloadWithEngine(url, path); });
    ratios.push_back(command / engine);
    std::cout << "command " << command << " s, engine " << engine << " s\n";
  }
  std::ranges::sort(ratios);
  std::cout << "The engine is " << ratios[kPairs / 2] << " times as fast (median of " << kPairs
            << " pairs).\n";
}
