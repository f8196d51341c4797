// The upload of a large file in parts, by up to two streams at a time: the server is asked for an
// upload, gets the parts in any order, and is told when it has them all.
#pragma once

#include <optional>

#include "commuter/session.h"
#include "commuter/state_file.h"
#include "platform/files.h"

namespace commuter {

/// Writing to a file changes these.
struct FileVersion {
  int64_t size = 0, time = 0;  // in microseconds
  bool operator==(const FileVersion&) const = default;
};

class commuter_upldsession final : public commuter_curlsession {
 public:
  /// Smaller files are sent with one request, which the engine does by itself.
  static constexpr int64_t kSmallest = 6'291'456;

  commuter_upldsession(commuter_sink_t& sink, const commuter_session_params& params,
                       CHttpRequest& request);
  /// Whether both send one file to one chat. The server knows such uploads by the same id.
  bool IsSameAs(const commuter_session_params& other) const;

  bool HasWorkFor(const commuter_handle& handle) const override;
  void Rearm(commuter_handle& handle) override;
  bool OnBody(commuter_handle& handle, std::string_view bytes) override;
  int32_t OnDone(commuter_handle& handle, CURLcode result) override;
  void OnAbandoned(commuter_handle& handle) override;
  std::function<int32_t()> Commit() override;
  bool MustPrepareAgain() const override { return m_hasChanged; }
  int64_t SpeedLimit(bool isLimited) const override;
  int32_t Prepare() override;
  int64_t Patience() const override;
  bool IsSlowToPrepare() const override { return true; }
  int32_t Settle(int32_t result) override;

 private:
  enum Step { kAsk, kSend, kConclude };
  struct Attempt {
    commuter_upldsession* session = nullptr;
    Step step = kAsk;
    UploadPart* part = nullptr;
    std::string reply;
  };
  Attempt& AttemptOf(const commuter_handle& handle) { return m_attempts[handle.isSecond]; }

  bool LoadState();
  std::string Digest();

  void Ask(commuter_handle& handle);
  void SendPart(commuter_handle& handle, UploadPart& part);
  void Conclude(commuter_handle& handle);
  static size_t ReadPart(char* bytes, size_t size, size_t count, void* attempt);
  static int SeekPart(void* attempt, curl_off_t offset, int whence);
  void ReportProgress() const;

  int32_t OnAnswer(const commuter_handle& handle, const std::string& reply);
  int32_t OnPartSent(const commuter_handle& handle, UploadPart& part);
  int32_t OnRefusal(const Attempt& attempt, int32_t status);

  std::string m_site;  // scheme and host of the upload's address
  std::string m_statePath;
  Welm::File m_source;
  FileVersion m_version;
  bool m_hasChanged = false;  // somebody has written to the file since
  std::string m_digest;
  std::optional<UploadState> m_state;
  Attempt m_attempts[2];
  bool m_isConfirmed = false;  // the server has taken a part, or begun the upload, in this run
  bool m_isDone = false;
  bool m_hasNews = false;
  bool m_hasMoved = false;  // since a connection broke
  bool m_isSourceBroken = false;
  int m_restarts = 0;
};

}  // namespace commuter
