// The one thread that performs requests, all at once, with one libcurl multi handle. Each request
// is in exactly one of its lists, or on the file thread, until it goes back to the runner.
#pragma once

#include <curl/curl.h>

#include <atomic>
#include <chrono>
#include <thread>
#include <vector>

#include "httprequest/delayed.h"
#include "httprequest/host_queues.h"
#include "httprequest/posted_queue.h"
#include "httprequest/proxy_questions.h"
#include "httprequest/spare_handles.h"
#include "platform/worker.h"

namespace NV_webservice::httprequest {

class CHttpRequest;

class CNVHttpRequestThread {
 public:
  struct Surroundings {
    IProxyQuestions* proxies;
    Welm::Worker& files;
    PostedQueue<CHttpRequest*>& finished;
    PostedQueue<ProxyInfo>& refusedLogins;
  };
  explicit CNVHttpRequestThread(const Surroundings& surroundings) : m_around(surroundings) {}
  ~CNVHttpRequestThread();

  /// False when there is no thread or no multi handle.
  bool Start();
  /// Returns when the thread has ended. What it was doing is abandoned.
  void Stop();

  // The host thread.

  void AddRequest(CHttpRequest* request);
  /// Some request has been closed.
  void EndClosedRequests();
  void HoldCurrentTransfer(bool hold);
  void WaitForProxyDetection();

  struct ProxyAnswer {
    bool cancelled = false;
    Welm::CStringT host;  // empty: for all that wait
    int32_t port = 0;
  };
  void OnProxyAnswer(const ProxyAnswer& answer);

 private:
  using Clock = std::chrono::steady_clock;

  void ThreadProc();
  void MakeRoom();
  void Wait();
  void Wake();

  void TakeNewRequests();
  void TakeAnswers();
  void TakeClosedRequests();
  void TakeDueRequests();
  void HoldOrResume();
  void Hold(CHttpRequest* request);
  void ServiceWebSockets();
  void TakeFinishedTransfers();

  void Begin(CHttpRequest* request);
  void Send(CHttpRequest* request);
  void Attach(CHttpRequest* request);
  void LeaveHost(CHttpRequest* request);
  void OnTransferDone(CHttpRequest* request, CURLcode result);
  void Refuse(CHttpRequest* request, CURLcode reason);
  void Detach(CHttpRequest* request);
  void Deliver(CHttpRequest* request);
  bool MayStart() const;

  const Surroundings m_around;
  CURLM* m_multi = nullptr;
  std::thread m_thread;
  std::atomic<bool> m_stop = false;

  SpareHandles m_spareHandles;
  PostedQueue<CHttpRequest*> m_new;
  PostedQueue<ProxyAnswer> m_answers;
  std::atomic<bool> m_someClosed = false;
  std::atomic<bool> m_hold = false;
  std::atomic<bool> m_waitForDetection = false;

  // Only the thread itself touches what follows.
  std::vector<CHttpRequest*> m_taken;     // not started yet
  std::vector<CHttpRequest*> m_running;   // in the multi handle
  std::vector<CHttpRequest*> m_replaced;  // of the running ones, those that hold up no others
  std::vector<CHttpRequest*> m_parked;    // until the user has answered a proxy
  DelayedRequests<Clock::time_point> m_waiting;
  HostQueues m_hosts;
  bool m_isPaused = false;
  CHttpRequest* m_current = nullptr;  // of the transfers that can be held, the one started last
  std::vector<CHttpRequest*> m_held;  // out of the multi handle, yet running
  /// A connection became free. libcurl sets no timer for the requests that waited for it, so the
  /// next pass must not wait.
  bool m_passAgain = false;
  std::vector<CHttpRequest*> m_webSockets;  // of the running ones, those that are connected
  std::vector<curl_waitfd> m_sockets;       // theirs, in the same order
};

}  // namespace NV_webservice::httprequest
