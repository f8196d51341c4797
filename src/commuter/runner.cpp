#include "commuter/runner.h"

#include <algorithm>
#include <system_error>
#include <utility>

#include "commuter/session.h"
#include "httprequest/doubtful_connections.h"
#include "httprequest/http_request.h"
#include "platform/utf8_locale.h"

namespace commuter {
namespace {

using std::chrono::milliseconds;

constexpr long kMostConnections = 96;
constexpr long kMostKept = 16;
constexpr int kLongestWait = 1000;  // milliseconds
constexpr auto kAskAgainAfter = milliseconds(30);

/// Reasons of a cancel that mean: go on later.
int32_t ResultOfCancel(int32_t reason) {
  if (reason == 2 || reason == 3) return kStopped;
  return reason == 4 || reason == kExpired ? kExpired : kCancelled;
}

}  // namespace

bool commuter_curlrunner::Start() {
  m_multi = curl_multi_init();
  if (!m_multi) return false;
  curl_multi_setopt(m_multi, CURLMOPT_MAXCONNECTS, kMostKept);
  curl_multi_setopt(m_multi, CURLMOPT_MAX_TOTAL_CONNECTIONS, kMostConnections);
  if (!m_commits.Start() || !m_hashes.Start()) return false;
  try {
    m_thread = Welm::StartThread([this] { Run(); });
  } catch (const std::system_error&) {
    return false;
  }
  return true;
}

void commuter_curlrunner::Stop() {
  m_stop = true;
  if (m_thread.joinable()) {
    curl_multi_wakeup(m_multi);
    m_thread.join();
  }
  for (const auto& task : m_tasks.TakeAll()) task();  // sessions that came last
  for (Session* session : m_sessions) {
    session->isCancelled = true;  // no hash is worth waiting for
    for (commuter_handle& handle : session->handles) TakeBack(handle);
  }
  m_hashes.Stop();
  m_commits.Stop();
  for (Session* session : m_sessions) {
    if (session->phase != Session::kSettled) session->Settle(kStopped);
  }
  m_sessions.clear();
  m_tasks.TakeAll();
  curl_multi_cleanup(m_multi);
  m_multi = nullptr;
}

void commuter_curlrunner::Post(Task task) {
  if (m_tasks.Post(std::move(task))) curl_multi_wakeup(m_multi);
}

/// `then` comes back to this thread.
void commuter_curlrunner::RunAside(Welm::Worker& worker, std::function<int32_t()> work,
                                   std::function<void(int32_t)> then) {
  worker.Post([this, work = std::move(work), then = std::move(then)] {
    const int32_t result = work();
    Post([then, result] { then(result); });
  });
}

void commuter_curlrunner::Begin(Session& session) {
  Post([this, &session] { m_sessions.push_back(&session); });
}

void commuter_curlrunner::Cancel(Session& session, int32_t reason) {
  session.isCancelled = true;
  Post([this, &session, reason] {
    if (std::ranges::find(m_sessions, &session) == m_sessions.end()) return;
    session.cancelReason = reason;
    if (session.phase != Session::kWithFiles) Settle(session, ResultOfCancel(reason));
  });
}

void commuter_curlrunner::End(Session& session, int32_t result) {
  Post([this, &session, result] {
    if (std::ranges::find(m_sessions, &session) != m_sessions.end()) Settle(session, result);
  });
}

void commuter_curlrunner::OnProxyAnswer(int32_t notice) {
  Post([this, notice] {
    for (Session* session : m_sessions) {
      for (commuter_handle& handle : session->handles) {
        if (handle.state != commuter_handle::kParked) continue;
        session->sink.on_handle_resumed(session, notice, &handle.request);
        handle.state = commuter_handle::kIdle;
        session->NoteActivity();
      }
    }
  });
}

void commuter_curlrunner::LimitSpeed(bool isLimited) {
  Post([this, isLimited] {
    if (isLimited == std::exchange(m_isLimited, isLimited)) return;
    for (Session* session : m_sessions) {
      session->followsSwitch = true;
      for (commuter_handle& handle : session->handles) {
        if (handle.state == commuter_handle::kRunning) ApplyLimit(handle);
      }
    }
  });
}

void commuter_curlrunner::ApplyLimit(commuter_handle& handle) const {
  const auto limit = curl_off_t(handle.session.SpeedLimit(m_isLimited));
  curl_easy_setopt(handle.Easy(), CURLOPT_MAX_RECV_SPEED_LARGE, limit);
  curl_easy_setopt(handle.Easy(), CURLOPT_MAX_SEND_SPEED_LARGE, limit);
}

void commuter_curlrunner::Run() {
  const Welm::Utf8Locale utf8;
  while (!m_stop) {
    curl_multi_poll(m_multi, nullptr, 0, LongestWait(), nullptr);
    m_passAgain = false;
    for (const Task& task : m_tasks.TakeAll()) task();
    for (Session* session : std::vector(m_sessions)) Attend(*session);
    int running = 0;
    curl_multi_perform(m_multi, &running);
    TakeFinishedAttempts();
  }
}

int commuter_curlrunner::LongestWait() const {
  if (m_passAgain) return 0;
  for (const Session* session : m_sessions) {
    for (const commuter_handle& handle : session->handles) {
      if (handle.state == commuter_handle::kWaiting) return int(kAskAgainAfter.count());
    }
  }
  return kLongestWait;
}

size_t commuter_curlrunner::CountBusyHandles() const {
  size_t count = 0;
  for (const Session* session : m_sessions) {
    count += size_t(std::ranges::count_if(session->handles, &commuter_handle::IsBusy));
  }
  return count;
}

void commuter_curlrunner::Attend(Session& session) {
  if (session.phase == Session::kNew) {
    if (CountBusyHandles() < size_t(kMostConnections)) Prepare(session);
  } else if (session.phase == Session::kMoving) {
    if (session.IsExpired()) {
      NV_webservice::httprequest::DoubtConnections(session.LastActivity());
      return Settle(session, kExpired);
    }
    if (session.MustPrepareAgain()) return Prepare(session);
    SendWhatIsDue(session);
    if (session.phase == Session::kMoving) Commit(session);
  }
}

void commuter_curlrunner::Prepare(Session& session) {
  for (commuter_handle& handle : session.handles) TakeBack(handle);
  session.phase = Session::kWithFiles;
  RunAside(
      session.IsSlowToPrepare() ? m_hashes : m_commits, [&session] { return session.Prepare(); },
      [this, &session](int32_t result) {
        session.phase = Session::kMoving;
        session.NoteActivity();
        if (session.cancelReason) result = ResultOfCancel(*session.cancelReason);
        if (result != 0) Settle(session, result);
      });
}

void commuter_curlrunner::SendWhatIsDue(Session& session) {
  bool isBusy = false;
  for (commuter_handle& handle : session.handles) {
    const bool isCrowded = handle.isSecond && CountBusyHandles() >= size_t(kMostConnections);
    if (handle.MayBeSent() && !isCrowded) {
      handle.state = commuter_handle::kIdle;
      if (session.HasWorkFor(handle)) Send(handle);
    }
    if (session.phase != Session::kMoving) return;
    // One that waits for a proxy may find in the end that the other has done everything.
    isBusy |= handle.state == commuter_handle::kRunning ||
              (handle.IsBusy() && session.HasWorkFor(handle));
  }
  if (!isBusy) Settle(session, 0);
}

void commuter_curlrunner::Send(commuter_handle& handle) {
  Session& session = handle.session;
  session.NoteActivity();
  switch (session.sink.on_session_starting(&session, &handle.request)) {
    case commuter_sink_t::kRetryNow:
      break;
    case commuter_sink_t::kAskAgain:
      return handle.WaitFor(kAskAgainAfter);
    default:
      return GiveUp(handle, CURLE_UNSUPPORTED_PROTOCOL);
  }
  session.Rearm(handle);
  ApplyLimit(handle);
  if (curl_multi_add_handle(m_multi, handle.Easy()) != CURLM_OK) {
    return Settle(session, kNotTaken);
  }
  handle.state = commuter_handle::kRunning;
}

/// One commit at a time: under load each takes along more.
void commuter_curlrunner::Commit(Session& session) {
  if (session.isCommitting) return;
  std::function<int32_t()> work = session.Commit();
  if (!work) return;
  session.isCommitting = true;
  RunAside(m_commits, std::move(work), [this, &session](int32_t result) {
    session.isCommitting = false;
    if (result != 0 && session.phase == Session::kMoving) Settle(session, result);
  });
}

void commuter_curlrunner::TakeFinishedAttempts() {
  int left = 0;
  while (const CURLMsg* message = curl_multi_info_read(m_multi, &left)) {
    if (message->msg != CURLMSG_DONE) continue;
    CURL* const easy = message->easy_handle;
    const CURLcode result = message->data.result;
    m_passAgain = true;
    if (commuter_handle* const handle = Find(easy)) OnAttemptDone(*handle, result);
  }
}

commuter_handle* commuter_curlrunner::Find(CURL* easy) const {
  for (Session* session : m_sessions) {
    for (commuter_handle& handle : session->handles) {
      if (handle.state == commuter_handle::kRunning && handle.Easy() == easy) return &handle;
    }
  }
  return nullptr;
}

void commuter_curlrunner::OnAttemptDone(commuter_handle& handle, CURLcode result) {
  Session& session = handle.session;
  curl_multi_remove_handle(m_multi, handle.Easy());
  handle.state = commuter_handle::kIdle;
  const int32_t code = session.OnDone(handle, result);
  if (code < 0) return Settle(session, code);
  if (code == 0) return;
  switch (session.sink.decide_on_failure(&session, code, &handle.request)) {
    case commuter_sink_t::kRetryNow:
      return;
    case commuter_sink_t::kAskAgain:
      return handle.WaitFor(kAskAgainAfter);
    case commuter_sink_t::kWaitForProxyLogin:
      handle.state = commuter_handle::kParked;
      return;
    default:
      return GiveUp(handle, code);
  }
}

/// The engine has noted why. A session does without its second stream.
void commuter_curlrunner::GiveUp(commuter_handle& handle, int32_t code) {
  handle.state = commuter_handle::kGone;
  if (handle.isSecond) return;
  handle.session.m_resultState = Session::kResultRecorded;
  Settle(handle.session, code);
}

void commuter_curlrunner::TakeBack(commuter_handle& handle) {
  if (handle.state == commuter_handle::kRunning) {
    curl_multi_remove_handle(m_multi, handle.Easy());
    handle.session.OnAbandoned(handle);
  }
  if (handle.state != commuter_handle::kGone) handle.state = commuter_handle::kIdle;
}

void commuter_curlrunner::Settle(Session& session, int32_t result) {
  if (session.phase == Session::kSettled) return;
  for (commuter_handle& handle : session.handles) TakeBack(handle);
  session.phase = Session::kSettled;
  m_passAgain = true;
  RunAside(
      m_commits, [&session, result] { return session.Settle(result); },
      [this, &session](int32_t settled) {
        session.result = settled;
        Report(session);
      });
}

void commuter_curlrunner::Report(Session& session) {
  std::erase(m_sessions, &session);
  if (session.cancelReason) {
    session.sink.on_session_cancelled(&session, *session.cancelReason, &session.request);
  } else if (session.result != kLeftToEngine) {
    session.sink.on_session_ended(&session, session.result, &session.request);
  }
  m_news.Post({.session = &session, .isEnd = true});
}

}  // namespace commuter
