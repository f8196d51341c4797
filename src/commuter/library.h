// The library of large transfers: they use two streams, and go on where they stopped, also after a
// power cut. The engine hands requests to it.
#pragma once

#include <deque>
#include <memory>
#include <vector>

#include "commuter/runner.h"
#include "commuter/session.h"
#include "httprequest/transfer_library.h"

namespace commuter {

/// All calls come from the host thread.
class TransferLibrary final : public ITransferLibrary {
 public:
  ~TransferLibrary() override { Shutdown(); }

  int32_t create_session(commuter_sink_t* sink, void* easyHandle,
                         const commuter_session_params& params, CHttpRequest* request) override;
  void SetLimit(int32_t kind, int32_t value) override;
  void CancelRequest(const Welm::CStringT& guid, int32_t code) override;
  void drain() override;
  /// The next session starts the library again.
  void Shutdown() override;

 private:
  using SessionPtr = std::shared_ptr<commuter_curlsession>;

  SessionPtr MakeSession(commuter_sink_t& sink, const commuter_session_params& params,
                         CHttpRequest& request);
  SessionPtr MakeUpload(commuter_sink_t& sink, const commuter_session_params& params,
                        CHttpRequest& request) const;
  commuter_curlsession* Find(const Welm::CStringT& guid) const;
  void Deliver(const HostNews& news);
  static void DeliverEnd(commuter_curlsession& session);

  std::vector<SessionPtr> m_sessions;  // in the order in which they came
  commuter_curlsession::NewsQueue m_news;
  std::deque<HostNews> m_toDeliver;  // taken from there
  std::unique_ptr<commuter_curlrunner> m_runner;
  bool m_isLimited = false;
};

}  // namespace commuter
