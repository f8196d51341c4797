// Requests that may not be sent yet, by what they wait for.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "httprequest/http_request.h"
#include "qNet/url_request_client.h"

/// Gets the requests that are given up, each for the time of the call.
class IQuroPendingRequestMgrSink {
 public:
  virtual ~IQuroPendingRequestMgrSink() = default;
  virtual void RequestHandledSwitch(NV_webservice::httprequest::CHttpRequest& request,
                                    bool failed) = 0;
};

class QuroPendingRequestMgr {
 public:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  using RequestPtr = std::unique_ptr<CHttpRequest>;

  void SetSink(IQuroPendingRequestMgrSink* sink) { m_sink = sink; }

  /// A request of `kForSession` belongs to that account. One of another account that still waits
  /// there is given up first.
  void AddPendingRequest(RequestPtr request, qNet::WaitKind kind, const Welm::CStringT& accountKey);
  /// All that wait by now, one after the other: whoever hears of one may cancel the next.
  void TakeEach(qNet::WaitKind kind, const Welm::CStringT& accountKey,
                const std::function<void(RequestPtr)>& take);
  /// Null when none waits.
  RequestPtr TakeFirst(qNet::WaitKind kind);
  RequestPtr TakeById(const Welm::CStringT& requestId);
  bool HasRequests(qNet::WaitKind kind) const;

  /// Gives up those of `kForSession`.
  void CancelPendingRequests();
  void ForgetAccount() { m_accountKey.clear(); }
  /// The same, and all others are deleted in silence.
  void ClearAll();

 private:
  bool IsOfAnotherAccount(const Welm::CStringT& accountKey) const {
    return !accountKey.empty() && !m_accountKey.empty() && accountKey != m_accountKey;
  }

  std::map<qNet::WaitKind, std::vector<RequestPtr>> m_kinds;  // in the order of arrival
  std::vector<std::vector<RequestPtr>*> m_leaving;            // of `TakeEach`; null: taken
  Welm::CStringT m_accountKey;
  IQuroPendingRequestMgrSink* m_sink = nullptr;
};
