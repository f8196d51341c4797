#include "commuter/download.h"

#include <fcntl.h>
#include <zlib.h>

#include <limits>
#include <utility>

#include "commuter/context.h"
#include "httprequest/http_request.h"
#include "platform/log.h"
#include "platform/numbers.h"

namespace commuter {
namespace {

using NV_webservice::httprequest::GrowingName;

constexpr int64_t kFirstRange = 4'194'304;
constexpr int kMostRestarts = 3;
constexpr int64_t kUnknown = std::numeric_limits<int64_t>::max();
/// However slowly bytes come, they are written after that time.
constexpr auto kLongestKept = Welm::TimeDelta::FromSeconds(4);

}  // namespace

commuter_dnldsession::commuter_dnldsession(commuter_sink_t& sink,
                                           const commuter_session_params& params,
                                           CHttpRequest& request, GrowingName name)
    : commuter_curlsession(sink, params, request),
      m_name(std::move(name)),
      m_statePath(make_hidden_state_path(params.localPath, kFragmentsSuffix)) {
  if (!HasFlag(kSingleStream)) AddSecondHandle();
}

bool commuter_dnldsession::IsSingle() const {
  return handles.size() == 1;
}

bool commuter_dnldsession::IsResumable() const {
  return m_state && !m_hasNoRanges && !m_state->validator.empty() && m_state->total != kUnknown;
}

int32_t commuter_dnldsession::Prepare() {
  m_data = Welm::File(m_name.Path(), O_RDWR);
  if (m_data && !m_mustRestart && LoadState()) return 0;

  m_state.reset();
  m_isConfirmed = m_mustRestart = m_hasNews = false;
  // For good, before there is a new file that the old state could seem to describe.
  if (Welm::Files().Remove(m_statePath)) Welm::Files().SyncFolder(Welm::FolderOf(m_statePath));
  if (!m_data) m_data = Welm::File(m_name.Path(), O_RDWR | O_CREAT, 0600);
  return m_data && m_data.Truncate(0) ? 0 : kNotWritten;
}

bool commuter_dnldsession::LoadState() {
  std::string bytes;
  DownloadState state;
  if (!Welm::ReadFile(m_statePath, bytes) || !state.Read(bytes, params.keyText)) return false;
  if (!HoldsWhatIsRecorded(state)) return false;
  if (state.Remaining() == 0 && params.needsReply) {
    Fragment& last = state.fragments.back();
    last = {.next = last.next - 1, .remaining = 1};
  }
  m_state = std::move(state);
  return true;
}

bool commuter_dnldsession::HoldsWhatIsRecorded(const DownloadState& state) {
  constexpr size_t kCheckBlock = 64;
  const int64_t size = m_data.Size();
  if (size > state.total || (state.Remaining() == 0 && size != state.total)) return false;
  int64_t start = 0;  // of the fragment
  for (const Fragment& fragment : state.fragments) {
    const size_t length = fragment.checkBlocks * kCheckBlock;
    const bool isBegun = fragment.next > std::exchange(start, fragment.End());
    if (isBegun && (fragment.next > size || int64_t(length) > fragment.next)) return false;
    if (!isBegun || length == 0) continue;
    std::string bytes(length, '\0');
    m_data.Seek(fragment.next - int64_t(length), SEEK_SET);
    if (m_data.Read(bytes.data(), length) != ssize_t(length)) return false;
    const auto* const begin = reinterpret_cast<const Bytef*>(bytes.data());
    if (crc32(0, begin, uInt(length)) != fragment.checksum) return false;
  }
  return true;
}

bool commuter_dnldsession::HasWorkFor(const commuter_handle& handle) const {
  const bool isLeft = !m_state || m_state->HasFree();
  return isLeft && (!handle.isSecond || (m_isConfirmed && m_isSecondUseful));
}

void commuter_dnldsession::Rearm(commuter_handle& handle) {
  Attempt& attempt = AttemptOf(handle);
  attempt = {.writtenAt = Welm::Time::Now()};
  int64_t length = IsSingle() || m_hasNoRanges ? 0 : kFirstRange;
  if (m_state) {
    Fragment& fragment = *m_state->FirstFree();
    fragment.isLoading = true;
    attempt.fragment = &fragment;
    attempt.begin = fragment.next;
    // Little is lost when the first reply shows that there is a new version.
    length = m_isConfirmed ? fragment.remaining : std::min(fragment.remaining, kFirstRange);
  }
  attempt.hasRange = length != 0;
  handle.Load(attempt.begin, length);
}

bool commuter_dnldsession::OnBody(commuter_handle& handle, std::string_view bytes) {
  Attempt& attempt = AttemptOf(handle);
  if (attempt.verdict == kUnread) attempt.verdict = Judge(handle);
  if (attempt.verdict != kTaken) return attempt.verdict == kIgnored;

  attempt.block.append(bytes);
  const bool isTooMuch = int64_t(attempt.block.size()) > attempt.fragment->remaining;
  const bool isDue =
      attempt.block.size() >= kBlock || Welm::Time::Now() - attempt.writtenAt > kLongestKept;
  if ((isTooMuch || isDue) && !Write(attempt)) return false;
  return !isTooMuch;
}

commuter_dnldsession::Verdict commuter_dnldsession::Judge(commuter_handle& handle) {
  constexpr long kWhole = 200, kPart = 206, kNoSuchRange = 416;
  switch (handle.Status()) {
    case kPart:
      return JudgeRange(handle);
    case kWhole:
      return JudgeWhole(handle);
    case kNoSuchRange:  // the file is empty, or it has become shorter
      return Restart(handle, !m_state);
    default:
      return kIgnored;
  }
}

commuter_dnldsession::Verdict commuter_dnldsession::JudgeRange(commuter_handle& handle) {
  Attempt& attempt = AttemptOf(handle);
  const ContentRange range = handle.Range();
  const std::string validator = handle.Validator();
  const bool isAsked = attempt.hasRange && range.begin == attempt.begin;
  if (!isAsked || range.total <= 0 || validator.empty()) return Restart(handle, true);
  if (!m_state) {
    Know(handle, range.total, validator);
  } else if (m_state->total != range.total || m_state->validator != validator) {
    return Restart(handle, false);
  }
  m_isConfirmed = true;
  return kTaken;
}

commuter_dnldsession::Verdict commuter_dnldsession::JudgeWhole(commuter_handle& handle) {
  const bool isIgnored = AttemptOf(handle).hasRange;
  if (m_state) return Restart(handle, isIgnored);
  m_hasNoRanges = m_hasNoRanges || isIgnored;
  int64_t total = kUnknown;
  Welm::ReadNumber(handle.ReplyHeader("Content-Length"), total);
  Know(handle, total, handle.Validator());
  return kTaken;
}

/// What is there is of no use: the file has another version, or no ranges come of it.
commuter_dnldsession::Verdict commuter_dnldsession::Restart(commuter_handle& handle,
                                                            bool withoutRanges) {
  if (handle.isSecond) {
    m_isSecondUseful = false;
    return kRefused;
  }
  m_mustRestart = true;
  if (++m_restarts > 2 * kMostRestarts) m_failure = kNoRanges;
  // Servers that disagree about a version are asked for the whole file in the end.
  m_hasNoRanges = m_hasNoRanges || withoutRanges || m_restarts > kMostRestarts;
  return kRefused;
}

void commuter_dnldsession::Know(commuter_handle& handle, int64_t total,
                                const std::string& validator) {
  m_state = DownloadState{
      .createdAt = Welm::Time::Now(), .total = total, .validator = validator, .fragments = {}};
  m_state->Divide(handle.CameThroughTunnel(), IsSingle() || m_hasNoRanges);
  Attempt& attempt = AttemptOf(handle);
  attempt.fragment = &m_state->fragments.front();
  attempt.fragment->isLoading = true;
  m_hasNews = true;
}

bool commuter_dnldsession::Write(Attempt& attempt) {
  if (attempt.block.empty() || !attempt.fragment) return true;
  Fragment& fragment = *attempt.fragment;
  const auto wanted = size_t(std::min(fragment.remaining, int64_t(attempt.block.size())));
  const std::string_view bytes = std::string_view(attempt.block).substr(0, wanted);
  if (!WriteAt(fragment.next, bytes)) {
    m_failure = kNotWritten;
    return false;
  }
  fragment.Advance(bytes);
  attempt.block.clear();
  attempt.writtenAt = Welm::Time::Now();
  m_hasNews = true;
  if (params.onProgress && m_state->total != kUnknown) {
    params.onProgress(m_state->total, m_state->total - m_state->Remaining());
  }
  return true;
}

bool commuter_dnldsession::WriteAt(int64_t position, std::string_view bytes) {
  return m_data.Seek(position, SEEK_SET) == position && m_data.Write(bytes);
}

int32_t commuter_dnldsession::OnDone(commuter_handle& handle, CURLcode result) {
  Attempt& attempt = AttemptOf(handle);
  if (attempt.verdict == kUnread && result == CURLE_OK) attempt.verdict = Judge(handle);
  Write(attempt);
  const bool isTaken = attempt.verdict == kTaken;
  // Of a file whose size nobody has told, the end of the reply is the end.
  if (isTaken && result == CURLE_OK && m_state->total == kUnknown) attempt.fragment->remaining = 0;
  const bool isLoaded = isTaken && attempt.fragment->remaining == 0;
  const int64_t moved = isTaken ? attempt.fragment->next - attempt.begin : 0;
  Release(attempt);

  if (m_failure) return m_failure;
  if (attempt.verdict == kRefused || isLoaded) return 0;
  if (attempt.verdict == kIgnored) return handle.Refusal();
  if (IsResumable() && GoesOnAfter(moved, handle)) return 0;
  if (m_state && !IsResumable()) m_mustRestart = true;
  return FailureOf(result);
}

void commuter_dnldsession::OnAbandoned(commuter_handle& handle) {
  Attempt& attempt = AttemptOf(handle);
  Write(attempt);
  Release(attempt);
}

void commuter_dnldsession::Release(Attempt& attempt) {
  if (attempt.fragment) attempt.fragment->isLoading = false;
  attempt.fragment = nullptr;
}

std::function<int32_t()> commuter_dnldsession::Commit() {
  if (!m_hasNews) return {};
  m_hasNews = false;
  // The copy is older than the sync, so it never claims what isn't there.
  return
      [this, state = IsResumable() ? m_state->Write(params.keyText) : std::string()]() -> int32_t {
        if (!m_data.Sync()) return kNotWritten;
        const bool isKept = state.empty() || m_statePath.empty() ||
                            Welm::ReplaceFile(m_statePath, state, 0600, kUnfinished);
        if (!isKept) {
          Welm::Log(Welm::LogLevel::Info, "[commuter] a download goes on without its state file");
        }
        return 0;
      };
}

int32_t commuter_dnldsession::Settle(int32_t result) {
  const bool wasPrepared = bool(m_data);
  if (result == 0) {
    result = PutInPlace();
  } else if (!IsKept(result)) {
    RemoveFiles();
  } else if (wasPrepared && IsResumable()) {
    m_hasNews = true;
    Commit()();
  } else if (wasPrepared) {
    RemoveFiles();
  }
  m_data.Close();
  m_name = {};
  return result;
}

int32_t commuter_dnldsession::PutInPlace() {
  m_wholeSize = m_data.Size();
  const bool isStored = m_data.Sync();
  const bool isClosed = m_data.Close();
  if (isStored && isClosed && params.onWhole && params.onWhole(m_name.Path())) {
    RemoveDownloadState(m_statePath);
    return 0;
  }
  RemoveFiles();
  return kNotWritten;
}

void commuter_dnldsession::RemoveFiles() {
  RemoveDownloadState(m_statePath);
  Welm::Files().Remove(m_name.Path());
}

}  // namespace commuter
