// The thread that performs the library's transfers, all with one libcurl multi handle. Whatever
// waits for a disk is done by two others.
#pragma once

#include <curl/curl.h>

#include <atomic>
#include <functional>
#include <thread>
#include <vector>

#include "httprequest/posted_queue.h"
#include "platform/text.h"
#include "platform/worker.h"

namespace commuter {

class commuter_curlsession;
class commuter_handle;
struct HostNews;

class commuter_curlrunner {
 public:
  using Session = commuter_curlsession;
  template <class T>
  using Queue = NV_webservice::httprequest::PostedQueue<T>;

  /// Sessions belong to the runner until `news` tells of their end.
  explicit commuter_curlrunner(Queue<HostNews>& news) : m_news(news) {}
  ~commuter_curlrunner() { Stop(); }

  /// False when there is no thread or no multi handle.
  bool Start();
  /// What is under way is left so that another run can go on with it.
  void Stop();

  // Any thread.

  void Begin(Session& session);
  void Cancel(Session& session, int32_t reason);
  /// The session ends with that result, unless it has one.
  void End(Session& session, int32_t result);
  void OnProxyAnswer(int32_t notice);
  void LimitSpeed(bool isLimited);

 private:
  using Task = std::function<void()>;

  void Post(Task task);
  void RunAside(Welm::Worker& worker, std::function<int32_t()> work,
                std::function<void(int32_t)> then);

  void Run();
  int LongestWait() const;
  size_t CountBusyHandles() const;
  void Attend(Session& session);
  void Prepare(Session& session);
  void SendWhatIsDue(Session& session);
  void Send(commuter_handle& handle);
  void ApplyLimit(commuter_handle& handle) const;
  void Commit(Session& session);
  void TakeFinishedAttempts();
  commuter_handle* Find(CURL* easy) const;
  void OnAttemptDone(commuter_handle& handle, CURLcode result);
  void GiveUp(commuter_handle& handle, int32_t code);
  void TakeBack(commuter_handle& handle);
  void Settle(Session& session, int32_t result);
  void Report(Session& session);

  Queue<HostNews>& m_news;
  CURLM* m_multi = nullptr;
  std::thread m_thread;
  std::atomic<bool> m_stop = false;
  Queue<Task> m_tasks;
  Welm::Worker m_commits;  // the one that writes what is durable
  Welm::Worker m_hashes;

  // Only the thread itself touches what follows.
  std::vector<Session*> m_sessions;  // in the order in which they came
  bool m_isLimited = false;
  bool m_passAgain = false;  // something has ended, and others may go on
};

}  // namespace commuter
