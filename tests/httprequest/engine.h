// An engine with its owner, for tests: requests go out and come back through the real runner.
#pragma once

#include <functional>
#include <memory>
#include <thread>
#include <vector>

#include "httprequest/http_request.h"
#include "httprequest/runner.h"

using namespace NV_webservice::httprequest;

/// There is no proxy, and no login for one. Tests override what they are about.
struct NoProxies : IProxyQuestions {
  ProxyRoute GetRoute(const Welm::CStringT&, std::vector<ProxyInfo>&) override { return kNoProxy; }
  bool GetEscapedProxyCredentials(const Welm::CStringT&, int32_t, Welm::CStringT&,
                                  Welm::CStringT&) override {
    return false;
  }
  bool IsDetected() override { return true; }
  int32_t ProxyAuthFailed(const Welm::CStringT&, int32_t, const Welm::CStringT&,
                          const Welm::CStringT&) override {
    return 0;
  }
};

/// So that a test that fails ends, too. Large files may take minutes with a sanitizer.
constexpr auto kLongestTestWait = std::chrono::minutes(10);

class Engine : public INVHttpRequestRunnerSink {
 public:
  explicit Engine(IProxyQuestions* proxies = nullptr,
                  commuter::ITransferLibrary* transfers = nullptr)
      : runner(std::make_unique<CNVHttpRequestRunner>(
            CNVHttpRequestRunner::Neighbours{this, proxies, transfers})) {}

  void OnRequestFinished(CHttpRequest* request) override { finished.push_back(request); }
  bool GetSSLVerifyInfo(SSLVerifyInfo& info, int32_t) override {
    info = tls;
    return true;
  }

  /// Ticks until `condition` holds; false when that never happens.
  bool TickUntil(const std::function<bool()>& condition) {
    const auto deadline = std::chrono::steady_clock::now() + kLongestTestWait;
    while (!condition()) {
      if (std::chrono::steady_clock::now() > deadline) {
        runner->Stop();  // the test deletes its requests now
        return false;
      }
      runner->HeartBeat();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
  }

  /// Submits the request and waits until it comes back.
  bool Run(CHttpRequest& request) {
    const size_t before = finished.size();
    return runner->AddRequest(&request, 1) && TickUntil([&] { return finished.size() > before; }) &&
           finished.back() == &request;
  }

  SSLVerifyInfo tls;
  std::vector<CHttpRequest*> finished;  // in the order in which they came back
  std::unique_ptr<CNVHttpRequestRunner> runner;
};
