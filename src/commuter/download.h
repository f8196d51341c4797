// A download in parts, by up to two streams at a time. Its file grows beside the target, and a
// second file remembers how far each part has come.
#pragma once

#include <optional>

#include "commuter/session.h"
#include "commuter/state_file.h"
#include "httprequest/growing_file.h"
#include "platform/files.h"

namespace commuter {

class commuter_dnldsession final : public commuter_curlsession {
 public:
  commuter_dnldsession(commuter_sink_t& sink, const commuter_session_params& params,
                       CHttpRequest& request, NV_webservice::httprequest::GrowingName name);

  bool HasWorkFor(const commuter_handle& handle) const override;
  void Rearm(commuter_handle& handle) override;
  bool OnBody(commuter_handle& handle, std::string_view bytes) override;
  int32_t OnDone(commuter_handle& handle, CURLcode result) override;
  void OnAbandoned(commuter_handle& handle) override;
  std::function<int32_t()> Commit() override;
  bool MustPrepareAgain() const override { return m_mustRestart; }
  int32_t Prepare() override;
  int32_t Settle(int32_t result) override;

 private:
  /// What one attempt loads.
  struct Attempt {
    Fragment* fragment = nullptr;
    int64_t begin = 0;
    bool hasRange = false;
    Verdict verdict = kUnread;  // of its reply
    std::string block;          // not written yet
    Welm::Time writtenAt;
  };
  Attempt& AttemptOf(const commuter_handle& handle) { return m_attempts[handle.isSecond]; }

  Verdict Judge(commuter_handle& handle);
  Verdict JudgeRange(commuter_handle& handle);
  Verdict JudgeWhole(commuter_handle& handle);
  Verdict Restart(commuter_handle& handle, bool withoutRanges);
  void Know(commuter_handle& handle, int64_t total, const std::string& validator);

  bool Write(Attempt& attempt);
  bool WriteAt(int64_t position, std::string_view bytes);
  void Release(Attempt& attempt);

  bool IsSingle() const;
  /// Whether a request may go on where the last one has stopped.
  bool IsResumable() const;
  bool LoadState();
  bool HoldsWhatIsRecorded(const DownloadState& state);
  int32_t PutInPlace();
  void RemoveFiles();

  NV_webservice::httprequest::GrowingName m_name;
  const std::string m_statePath;
  Welm::File m_data;
  std::optional<DownloadState> m_state;
  Attempt m_attempts[2];
  bool m_isConfirmed = false;    // a reply has shown that the file is still the same
  bool m_hasNoRanges = false;    // the server sends whole files only
  bool m_isSecondUseful = true;  // the server gives both streams the same file
  bool m_mustRestart = false;
  int m_restarts = 0;
  bool m_hasNews = false;
  int32_t m_failure = 0;
};

}  // namespace commuter
