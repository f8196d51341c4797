// One thread that does one thing after the other, and the loop of the host thread to which results
// come back.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

namespace Welm {

/// Functions that wait for a thread which runs them from time to time.
class MessageLoop {
 public:
  void Post(std::function<void()> message);
  /// Runs what has been posted until now; what that posts waits for the next call.
  void Drain();

 private:
  std::mutex m_mutex;
  std::vector<std::function<void()>> m_messages;
};

/// A thread that leaves the process's signals to those of the host. Throws like std::thread.
std::thread StartThread(std::function<void()> run);

class Worker {
 public:
  ~Worker() { Stop(); }

  bool Start();
  /// Finishes everything posted before, then ends the thread. Harmless when repeated.
  void Stop();

  /// Runs `work` on the thread, and `done` after it: there as well, or on `loop`. False, and
  /// neither is called, when the worker doesn't run.
  bool Post(std::function<void()> work, std::function<void()> done = {},
            MessageLoop* loop = nullptr);
  /// Until everything posted before is done.
  void Wait();

 private:
  struct Job {
    std::function<void()> work, done;
    MessageLoop* loop;
  };
  void Run();

  std::mutex m_mutex;
  std::condition_variable m_changed;
  std::deque<Job> m_jobs;
  bool m_running = false;
  std::thread m_thread;
};

struct QuroWorkerFactory {
  /// Not started yet.
  static std::unique_ptr<Worker> MakeWorker() { return std::make_unique<Worker>(); }
  /// The host thread's loop, which the idle tick drains.
  static MessageLoop& GetDefaultMessageLoop();
};

}  // namespace Welm
