#include <chrono>
#include <cstdio>
#include <filesystem>
#include <thread>

#include "commuter/library.h"
#include "commuter/state_file.h"
#include "host/tour.h"
#include "httprequest/http_request.h"
#include "httprequest/runner.h"
#include "httprequest/transfer_key.h"
#include "platform/files.h"

namespace {

using namespace NV_webservice::httprequest;
using Clock = std::chrono::steady_clock;

constexpr int32_t kChatFile = 82;
constexpr uint32_t kLargeTransfers = 4;

/// One run of the program, which loads the file until it has all or `isEnough`.
class Run : INVHttpRequestRunnerSink {
 public:
  Run(const std::string& url, const std::string& path) : m_request(kChatFile, url, path, 1) {
    m_runner.SetFlags(kLargeTransfers);
    m_request.EnableGzip({.keepPartialFile = 1});
  }
  void LimitSpeed(int32_t bytesPerSecond) {
    m_runner.SetLimitFlag(1);
    m_request.SetTransferSessionOption(bytesPerSecond);
  }
  template <class Condition>
  bool Load(const Condition& isEnough) {
    m_runner.AddRequest(&m_request, 1);
    const auto end = Clock::now() + std::chrono::seconds(20);
    while (!m_isDone && !isEnough() && Clock::now() < end) {
      m_runner.HeartBeat();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return m_request.IsDownloadComplete();
  }

 private:
  void OnRequestFinished(CHttpRequest*) override { m_isDone = true; }
  bool GetSSLVerifyInfo(SSLVerifyInfo&, int32_t) override { return false; }

  bool m_isDone = false;
  CHttpRequest m_request;
  commuter::TransferLibrary m_library;
  CNVHttpRequestRunner m_runner{{.sink = this, .transfers = &m_library}};
};

/// Bytes that the next run needn't load again.
int64_t Remembered(const std::string& stateFile) {
  std::string bytes;
  commuter::DownloadState state;
  const bool isThere = Welm::ReadFile(stateFile, bytes) && state.Read(bytes, TransferKey().Get());
  return isThere ? state.total - state.Remaining() : 0;
}

}  // namespace

void ShowTransfers(Tour& tour) {
  if (tour.service.empty()) return;
  const std::filesystem::path folder = HOST_FOLDER;
  const std::string path = folder / "large", state = folder / ".large.qmfragcfg";
  const std::string url = tour.service + "/tour/large";
  std::filesystem::remove(path);
  {
    Run first(url, path);
    first.LimitSpeed(250'000);  // so that it is far from its end, however busy the machine is
    first.Load([&] { return Remembered(state) > 0; });
  }
  const int64_t begin = Remembered(state);
  Require(begin > 0, "nothing is left of a download that was cut off");

  const auto start = Clock::now();
  Require(Run(url, path).Load([] { return false; }), "a download didn't go on");
  const std::chrono::duration<double, std::micro> took = Clock::now() - start;
  const auto size = int64_t(std::filesystem::file_size(path));
  printf("a download of %.0f MB was cut off, and went on after %.1f MB with %.0f MB/s\n",
         size / 1e6, begin / 1e6, double(size - begin) / took.count());
}
