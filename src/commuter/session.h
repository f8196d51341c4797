// One transfer, as the library's thread sees it. The session says what there is to do, and the
// runner has it done.
#pragma once

#include <atomic>
#include <deque>
#include <functional>
#include <limits>
#include <memory>
#include <optional>
#include <string_view>

#include "commuter/handle.h"
#include "httprequest/posted_queue.h"
#include "httprequest/transfer_library.h"
#include "platform/time.h"

namespace commuter {

/// News for the host thread.
struct HostNews {
  commuter_curlsession* session;
  int64_t total = -1;  // not negative: of a file, a range of which begins
  std::string bytes;   // else the next of these
  bool isEnd = false;  // the session belongs to the host thread again
};

class commuter_curlsession : public commuter_session_base {
 public:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  using NewsQueue = NV_webservice::httprequest::PostedQueue<HostNews>;

  commuter_curlsession(commuter_sink_t& sink, const commuter_session_params& params,
                       CHttpRequest& request);
  virtual ~commuter_curlsession() = default;

  // The library's thread, from the first to the last request.

  /// Whether there is something to send or load that the handle could begin with.
  virtual bool HasWorkFor(const commuter_handle& handle) const = 0;
  /// Sets URL, method, headers, range and position anew. Every attempt begins here.
  virtual void Rearm(commuter_handle& handle) = 0;
  /// False ends the attempt.
  virtual bool OnBody(commuter_handle& handle, std::string_view bytes) = 0;
  /// 0: the session looks for more to do. A positive code is the engine's to judge, a negative one
  /// ends the session.
  virtual int32_t OnDone(commuter_handle& handle, CURLcode result) = 0;
  /// An attempt was taken back before its end.
  virtual void OnAbandoned(commuter_handle&) {}
  /// What makes the news since the last call durable; empty without any. It runs on the file
  /// thread, and its result is 0 or the one that the session ends with.
  virtual std::function<int32_t()> Commit() { return {}; }
  /// Everything begins anew, with `Prepare`.
  virtual bool MustPrepareAgain() const { return false; }

  /// Seconds without anything moving after which it ends.
  virtual int64_t Patience() const { return 27; }
  void NoteActivity() { m_lastActivity = Welm::Time::Uptime(); }
  Welm::TimeDelta LastActivity() const { return m_lastActivity; }
  bool IsExpired() const;
  /// Bytes per second; 0 for no limit.
  virtual int64_t SpeedLimit(bool isLimited) const;

  // A file thread, when no request is under way.

  /// Before the first request; 0 or the result to end with.
  virtual int32_t Prepare() { return 0; }
  virtual bool IsSlowToPrepare() const { return false; }
  /// After the last one: leaves behind what the result demands. The result may get worse.
  virtual int32_t Settle(int32_t result) { return result; }

  commuter_sink_t& sink;
  const commuter_session_params params;
  CHttpRequest& request;
  std::deque<commuter_handle> handles;  // the request's own first

  enum Phase { kNew, kWithFiles, kMoving, kSettled } phase = kNew;
  bool followsSwitch = false;  // it was under way when the common limit was switched
  bool isCommitting = false;
  std::optional<int32_t> cancelReason;  // hosts also give 0
  std::atomic<bool> isCancelled = false;
  int32_t result = 0;
  bool isRefused = false;  // by the listener; the host thread's

 protected:
  static constexpr size_t kBlock = 131'072;  // as many bytes are passed on at once
  /// What a reply's body is.
  enum Verdict { kUnread, kTaken, kIgnored, kRefused };

  bool HasFlag(TransferFlag flag) const { return params.flags & flag; }
  /// A connection that has brought something may break: the next one goes on from there. False when
  /// it has brought nothing.
  static bool GoesOnAfter(int64_t moved, commuter_handle& handle);
  /// Of an attempt that hasn't brought all.
  static int32_t FailureOf(CURLcode result) {
    return result == CURLE_OK ? CURLE_PARTIAL_FILE : result;
  }
  /// On the host thread.
  void AddSecondHandle();

 private:
  Welm::TimeDelta m_lastActivity;
};

/// A request that is performed as it is.
class PlainSession final : public commuter_curlsession {
 public:
  using commuter_curlsession::commuter_curlsession;

  bool HasWorkFor(const commuter_handle&) const override { return !m_isDone; }
  void Rearm(commuter_handle&) override {}
  bool OnBody(commuter_handle&, std::string_view) override { return true; }  // never asked
  int32_t OnDone(commuter_handle& handle, CURLcode result) override;
  int64_t Patience() const override { return std::numeric_limits<int64_t>::max(); }

 private:
  bool m_isDone = false;
};

}  // namespace commuter
