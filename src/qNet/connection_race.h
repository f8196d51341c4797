// One race: several requests for the same, of which only one may begin to send. It lives as long as
// its parts.
#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "httprequest/http_request.h"

namespace qNet {

class qConnectionPKProcesser final : public NV_webservice::httprequest::IConnectionPKSink {
 public:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  using ProxyMode = NV_webservice::httprequest::ConnectionPolicy::ProxyMode;

  /// The result is reported under the id of the request that the caller knows.
  explicit qConnectionPKProcesser(const Welm::CStringT& id) : m_id(id) {}
  const Welm::CStringT& Id() const { return m_id; }

  /// Before the request is handed over.
  void Enter(CHttpRequest& request, ProxyMode mode);

  /// On the worker's thread, when the request could begin to send.
  bool OnRaceRequestWon(const Welm::CStringT& part) override;

  /// The part has won, or has ended without having won. Returns whether its result is the one to
  /// report: that of the winner, or else of the last one.
  bool MarkPartDone(const Welm::CStringT& part, bool won);
  /// Whether the part is still in the way, though the race is over.
  bool IsLostFor(const CHttpRequest& request) const;
  /// Nobody wants a result any more.
  void CallOff();

  /// Points the request to another host, which may also be given as a whole address.
  static void RewriteRequestHost(CHttpRequest& request, const Welm::CStringT& host);

 private:
  enum State { Running, Finished, Won };

  const Welm::CStringT m_id;
  mutable std::mutex m_lock;
  std::vector<State> m_parts;  // a part is known by its place
  bool m_calledOff = false;
};

using RacePtr = std::shared_ptr<qConnectionPKProcesser>;

}  // namespace qNet
