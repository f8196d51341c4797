// The request client between a hub that writes down what it hears and a real engine.
#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <thread>

#include "httprequest/request_types.h"
#include "qNet/client.h"
#include "tests/support/test_clock.h"

using namespace NV_webservice;
using namespace NV_webservice::httprequest;

/// A classic request of a type that only the hub knows.
inline std::unique_ptr<CHttpRequest> Request(const std::string& url, int32_t method = kGet) {
  return std::make_unique<CHttpRequest>(7, url, method);
}

/// What came back, as "status" or "failed", behind the request's id and a blank.
struct RecordingHub : qNet::IUrlRequestClientInternalSink,
                      qNet::IUrlRequestSink,
                      qNet::qConnectionPKSink {
  void DebugLogForRequest(const CHttpRequest&, bool) override { ++transfers; }
  bool RequestDone(CHttpRequest& request, bool failed) override {
    if (request.m_type != 7) return false;
    const std::string result = failed ? "failed" : std::to_string(request.GetHttpStatus());
    done.push_back(request.GetRequestID() + " " + result);
    bodies.push_back(request.GetResponseData());
    codes.push_back(request.GetCurlCode());
    return true;
  }
  bool OnDelayedRequestDone(CHttpRequest&, bool, qBaseEmitter&, EmitterResult& result) override {
    result = takenOver.value_or(result);
    return takenOver.has_value();
  }
  void RequestDoneForEmitterRequest(CHttpRequest&, bool, qBaseEmitter&, int32_t) override {
    if (onReply) onReply();
  }
  bool DecorateEmitterRequest(CHttpRequest& request, qBaseEmitter&) override {
    decorated.push_back(request.GetURL());
    return true;
  }
  bool IsRaceRequest(const CHttpRequest&) override { return true; }
  bool CheckRequestTimeout(const CHttpRequest& request, int64_t seconds) override {
    return limit && request.IsReadyToSend() && seconds >= limit;
  }
  bool OnRequestDropped(CHttpRequest&, const Welm::CStringT& id) override {
    dropped.push_back(id);
    return tellsTheCaller;
  }
  bool DecorateRequest(CHttpRequest&) override { return decorates; }
  void AddTrustedCertificate(const Welm::CStringT& list) override { trusted.push_back(list); }

  bool GetSSLVerifyInfo(SSLVerifyInfo& info, int32_t) override {
    info.strict = strict;
    return true;
  }
  bool ConfirmCertItem(const CertQuestion& question) override {
    questions.push_back(question);
    return true;
  }

  Welm::CStringT GetRaceAlternateURL(int32_t, int32_t) override { return alternate; }
  bool IsProxyMandatory() override { return proxyMandatory; }

  std::vector<std::string> done, bodies, dropped;
  std::vector<std::string> decorated;      // the addresses for which headers were wanted
  std::optional<EmitterResult> takenOver;  // of all business calls
  std::function<void()> onReply;           // to one of them, before its caller hears
  int64_t limit = 0;                       // seconds that a request may take
  int transfers = 0;
  std::vector<int32_t> codes;
  bool decorates = true, tellsTheCaller = false;
  std::vector<std::string> trusted;
  std::vector<CertQuestion> questions;
  Welm::CStringT alternate;
  bool proxyMandatory = false, strict = false;
};

struct ClientFixture {
  explicit ClientFixture(std::unique_ptr<qNetProxyManager> proxies = nullptr)
      : both(std::move(proxies)) {
    client.SetInternalSink(&hub);
    host.SetUrlRequestSink(&hub);
    host.SetConnectionPKSink(&hub);
    both.NotifyAfterInit();
  }

  /// Ticks until `condition` holds; false after two minutes.
  bool TickUntil(const std::function<bool()>& condition) {
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes(2);
    while (!condition()) {
      if (std::chrono::steady_clock::now() > deadline) return false;
      Tick();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
  }
  void Tick(int times = 1) {
    while (times--) {
      clock.Advance(Welm::TimeDelta::FromMilliseconds(1));
      both.HeartBeat();
    }
  }
  /// Long enough for whatever should not happen to happen.
  void TickFor(int milliseconds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
    TickUntil([&] { return std::chrono::steady_clock::now() > end; });
  }

  void Pass(int64_t seconds) { clock.Advance(Welm::TimeDelta::FromSeconds(seconds)); }

  size_t Running() {
    size_t count = 0;
    client.VisitRunningRequests([&](CHttpRequest&) {
      ++count;
      return false;
    });
    return count;
  }

  TestClock clock;  // moves with each tick, however long that takes
  RecordingHub hub;
  qNet::UrlRequestClient both;
  qNet::IUrlRequestClientInternal& client = both;
  qNet::IUrlRequestClient& host = both;
};
