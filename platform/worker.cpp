#include "platform/worker.h"

#include <signal.h>

#include <future>
#include <system_error>

#include "platform/log.h"

namespace Welm {

void MessageLoop::Post(std::function<void()> message) {
  std::lock_guard lock(m_mutex);
  m_messages.push_back(std::move(message));
}

void MessageLoop::Drain() {
  std::vector<std::function<void()>> messages;
  {
    std::lock_guard lock(m_mutex);
    if (m_messages.empty()) return;
    messages.swap(m_messages);
  }
  for (auto& message : messages) message();
}

std::thread StartThread(std::function<void()> run) {
  struct Blocked {
    Blocked() {
      sigset_t signals;
      sigfillset(&signals);
      // Faults stay with the thread that makes them, for the host's crash reports.
      for (int fault : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGTRAP, SIGABRT, SIGSYS, SIGPROF}) {
        sigdelset(&signals, fault);
      }
      pthread_sigmask(SIG_BLOCK, &signals, &before);
    }
    ~Blocked() { pthread_sigmask(SIG_SETMASK, &before, nullptr); }
    sigset_t before;
  };
  const Blocked blocked;  // what is started now inherits it
  return std::thread(std::move(run));
}

bool Worker::Start() {
  std::lock_guard lock(m_mutex);
  if (m_running) return true;
  try {
    m_thread = StartThread([this] { Run(); });
  } catch (const std::system_error&) {
    return false;
  }
  m_running = true;
  return true;
}

void Worker::Stop() {
  {
    std::lock_guard lock(m_mutex);
    m_running = false;
  }
  m_changed.notify_all();
  if (m_thread.joinable()) m_thread.join();
}

bool Worker::Post(std::function<void()> work, std::function<void()> done, MessageLoop* loop) {
  {
    std::lock_guard lock(m_mutex);
    if (!m_running) return false;
    m_jobs.push_back({std::move(work), std::move(done), loop});
  }
  m_changed.notify_one();
  return true;
}

void Worker::Wait() {
  std::promise<void> reached;
  if (Post([&reached] { reached.set_value(); })) reached.get_future().wait();
}

void Worker::Run() {
  std::unique_lock lock(m_mutex);
  while (true) {
    m_changed.wait(lock, [this] { return !m_jobs.empty() || !m_running; });
    if (m_jobs.empty()) return;
    Job job = std::move(m_jobs.front());
    m_jobs.pop_front();
    lock.unlock();

    try {
      job.work();
    } catch (const std::exception& error) {  // mostly out of memory: only this job suffers
      Log(LogLevel::Error, "[Worker::Run] a job failed: ", error.what());
    }
    if (job.done && job.loop) {
      job.loop->Post(std::move(job.done));
    } else if (job.done) {
      job.done();
    }
    job = {};  // what the functions hold is freed before the lock is taken again
    lock.lock();
  }
}

MessageLoop& QuroWorkerFactory::GetDefaultMessageLoop() {
  static MessageLoop loop;
  return loop;
}

}  // namespace Welm
