// The entry of the engine. It belongs to the host thread: requests go in with `AddRequest`, and
// `HeartBeat` hands them back. In between it only borrows them.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <vector>

#include "httprequest/delayed.h"
#include "httprequest/posted_queue.h"
#include "httprequest/proxy_questions.h"
#include "httprequest/transfer_key.h"
#include "httprequest/transfer_library.h"
#include "include/ssl_verify_info.h"
#include "platform/text.h"
#include "platform/time.h"
#include "platform/worker.h"

namespace NV_webservice::httprequest {

class CHttpRequest;
class CNVHttpRequestThread;

/// The owner of the requests. Called on the host thread.
class INVHttpRequestRunnerSink {
 public:
  virtual ~INVHttpRequestRunnerSink() = default;
  /// The engine knows nothing of the request any more.
  virtual void OnRequestFinished(CHttpRequest* request) = 0;
  /// False: there are no settings, and servers are verified with the engine's own.
  virtual bool GetSSLVerifyInfo(SSLVerifyInfo& info, int32_t kind) = 0;
};

class CNVHttpRequestRunner final : private commuter::commuter_sink_t {
 public:
  /// What the engine works with. Each may be absent, and outlives the runner.
  struct Neighbours {
    INVHttpRequestRunnerSink* sink = nullptr;
    IProxyQuestions* proxies = nullptr;
    commuter::ITransferLibrary* transfers = nullptr;
  };

  explicit CNVHttpRequestRunner(const Neighbours& neighbours);
  ~CNVHttpRequestRunner();

  /// Ends all transfers, for good. No thread knows of their requests any more, and they are not
  /// handed back. Also from within a heartbeat, which may still look at them.
  void Stop();

  /// False: refused, and the request stays with the caller.
  bool AddRequest(CHttpRequest* request, int32_t verifyKind, int32_t forceHandOver = 0);
  /// Performs the request before it returns. It is not handed to the sink.
  bool RunRequestSync(CHttpRequest* request, int32_t verifyKind);

  /// The idle tick: progress, prompts and finished requests.
  void HeartBeat();
  /// Sends the requests whose delay is over.
  void ProcessDelayRequests();

  /// The request comes back with the next heartbeats, with `code` as its close reason. By id, the
  /// one that was submitted first.
  void CancelRequest(const Welm::CStringT& id, int32_t code);
  void CancelRequest(CHttpRequest* request, int32_t code);

  /// Holds the watched download that was started last, and those that begin meanwhile, until they
  /// are resumed.
  void PauseCurrentTransfers();
  void ResumeCurrentTransfers();
  void SetLimitFlag(int32_t on);

  /// From now on no request starts while proxies are being detected.
  void WaitForProxyDetection();
  /// The user answered a proxy's question for a login, or cancelled it.
  void OnProxyCredentialInput(int32_t cancelled);

  /// Bit 2 (value 4): the transfer library gets the large transfers.
  void SetFlags(uint32_t flags);
  uint32_t GetFlags() const { return m_flags; }

  bool IsBusy() const { return !m_underWay.empty(); }
  /// Its reply has come, and one of the next heartbeats delivers it.
  bool WillDeliver(const CHttpRequest& request) const;

 private:
  enum HandOverMode { kNone = 0, kLarge = 1, kDownloadsByUrl = 2 };

  bool HandOver(CHttpRequest* request, bool forced);
  bool ReadTLS(int32_t verifyKind, SSLVerifyInfo& info);
  bool StartWorker();
  void ReportProgress();
  void AskForLogins();
  void DeliverFinished();

  // The transfer library reports here.
  int32_t on_session_starting(Session*, CHttpRequest* request) override;
  void on_session_cancelled(Session*, int32_t reason, CHttpRequest* request) override;
  void on_cancel_finished(Session*, int32_t reason, CHttpRequest* request) override;
  int32_t decide_on_failure(Session*, int32_t code, CHttpRequest* request) override;
  void on_session_ended(Session* session, int32_t code, CHttpRequest* request) override;
  void on_session_finished(Session*, int32_t code, CHttpRequest* request) override;
  void on_headers_complete(Session*, int64_t total, CHttpRequest* request) override;
  void on_handle_resumed(Session*, int32_t notice, CHttpRequest* request) override;

  Neighbours m_neighbours;                // none after the end
  std::vector<CHttpRequest*> m_underWay;  // in the order of submission
  std::vector<CHttpRequest*> m_watched;   // of these, those with something to tell meanwhile
  DelayedRequests<Welm::TimeDelta> m_delayed;
  PostedQueue<CHttpRequest*> m_finished;
  std::deque<CHttpRequest*> m_toDeliver;  // taken from there
  PostedQueue<ProxyInfo> m_refusedLogins;
  Welm::Worker m_files;  // hashes, unzips and moves files, so that no transfer waits for a disk
  std::unique_ptr<CNVHttpRequestThread> m_worker;

  uint32_t m_flags = 0;
  HandOverMode m_handOverMode = kDownloadsByUrl;
  TransferKey m_transferKey;
};

}  // namespace NV_webservice::httprequest
