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

constexpr int32_t kSingleStream = 0x20;
constexpr int64_t kFirstRange = 4'194'304;
constexpr size_t kBlock = 131'072;
constexpr int kMostRestarts = 3;
constexpr char kTemporary[] = ".tmp";  // the ending of a state file that isn't whole yet
constexpr int64_t kLittle = 65'536;  // whoever sends no more at a time isn't asked without a pause
constexpr int64_t kUnknown = std::numeric_limits<int64_t>::max();
/// However slowly bytes come, they are written after that time.
constexpr auto kLongestKept = Welm::TimeDelta::FromSeconds(4);
constexpr auto kLongestKeptFromListener = Welm::TimeDelta::FromSeconds(1);

/// "bytes 10-19/100"; both stay -1 when it reads otherwise.
struct ContentRange {
  explicit ContentRange(std::string_view text) {
    const size_t blank = text.find(' '), dash = text.find('-'), slash = text.find('/');
    if (blank > dash || dash > slash || slash == text.npos) return;
    Welm::ReadNumber(text.substr(blank + 1, dash - blank - 1), begin);
    Welm::ReadNumber(text.substr(slash + 1), total);
  }
  int64_t begin = -1, total = -1;
};

std::string ValidatorOf(const commuter_handle& handle) {
  const std::string tag = handle.ReplyHeader("ETag");
  return tag.empty() ? handle.ReplyHeader("Last-Modified") : tag;
}

}  // namespace

commuter_dnldsession::commuter_dnldsession(commuter_sink_t& sink,
                                           const commuter_session_params& params,
                                           CHttpRequest& request, GrowingName name, NewsQueue& news)
    : commuter_curlsession(sink, params, request),
      m_name(std::move(name)),
      m_statePath(make_hidden_state_path(params.localPath, kFragmentsSuffix)),
      m_news(news) {
  if (!IsIntoMemory() && !HasFlag(kSingleStream)) AddSecondHandle();
}

bool commuter_dnldsession::IsSingle() const {
  return handles.size() == 1;
}

bool commuter_dnldsession::IsResumable() const {
  return m_state && !m_hasNoRanges && !m_state->validator.empty() && m_state->total != kUnknown;
}

int32_t commuter_dnldsession::Prepare() {
  if (IsIntoMemory()) {
    m_state.emplace();
    m_state->total = kUnknown;
    m_state->fragments = {{.next = params.rangeOffset, .remaining = params.rangeLength}};
    return 0;
  }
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
    const bool isTrusted = m_isConfirmed || IsIntoMemory();
    length = isTrusted ? fragment.remaining : std::min(fragment.remaining, kFirstRange);
  }
  attempt.hasRange = length != 0;
  handle.Load(attempt.begin, length);
}

bool commuter_dnldsession::OnBody(commuter_handle& handle, std::string_view bytes) {
  Attempt& attempt = AttemptOf(handle);
  if (attempt.verdict == kUnread) attempt.verdict = Judge(handle);
  if (attempt.verdict != kTaken) return attempt.verdict == kIgnored;

  attempt.block.append(bytes);
  const auto longest = IsIntoMemory() ? kLongestKeptFromListener : kLongestKept;
  const bool isFull = int64_t(attempt.block.size()) > attempt.fragment->remaining;
  const bool isDue =
      attempt.block.size() >= kBlock || Welm::Time::Now() - attempt.writtenAt > longest;
  return (!isDue && !isFull) || (Write(attempt) && !isFull);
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
  const ContentRange range(handle.ReplyHeader("Content-Range"));
  const std::string validator = ValidatorOf(handle);
  const bool isAsked = attempt.hasRange && range.begin == attempt.begin;
  if (IsIntoMemory()) {
    if (!isAsked || (m_isConfirmed && validator != m_state->validator)) {
      return Restart(handle, true);
    }
    if (!m_isConfirmed) m_news.Post({.session = this, .total = std::max<int64_t>(range.total, 0)});
    m_state->validator = validator;
    m_isConfirmed = true;
    return kTaken;
  }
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
  if (IsIntoMemory() && !m_isConfirmed && AttemptOf(handle).begin == 0) {
    int64_t total = 0;
    Welm::ReadNumber(handle.ReplyHeader("Content-Length"), total);
    m_news.Post({.session = this, .total = total});
    m_isConfirmed = true;
    return kTaken;
  }
  if (m_state) return Restart(handle, isIgnored);
  m_hasNoRanges = m_hasNoRanges || isIgnored;
  int64_t total = kUnknown;
  Welm::ReadNumber(handle.ReplyHeader("Content-Length"), total);
  Know(handle, total, ValidatorOf(handle));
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
  if (IsIntoMemory() || ++m_restarts > 2 * kMostRestarts) m_failure = kNoRanges;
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
  if (IsIntoMemory()) {
    m_news.Post({.session = this, .bytes = std::string(bytes)});
  } else if (!WriteAt(fragment.next, bytes)) {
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
  const int64_t moved = attempt.fragment ? attempt.fragment->next - attempt.begin : 0;
  const bool isEndKnown = m_state && m_state->total != kUnknown;
  // Servers may send less of a range than they were asked for. Behind the file's end there is no
  // more.
  const bool isCutShort =
      attempt.fragment &&
      attempt.fragment->next < ContentRange(handle.ReplyHeader("Content-Range")).total;
  const bool isWhole =
      result == CURLE_OK && attempt.verdict == kTaken && !isEndKnown && !isCutShort;
  if (isWhole) attempt.fragment->remaining = 0;
  const bool isLeft = attempt.fragment && attempt.fragment->remaining > 0;
  Release(attempt);

  if (m_failure) return m_failure;
  if (attempt.verdict == kRefused) return 0;
  if (attempt.verdict == kIgnored) {
    const auto status = int32_t(handle.Status());
    return status / 100 == 2 ? int32_t(kBadReply) : status;  // it succeeded, and brought no file
  }
  // A connection that brought something may break: the next one goes on from there.
  const bool goesOn = IsResumable() || IsIntoMemory();
  if (moved > 0 && goesOn) {
    if (isLeft && moved < kLittle) handle.WaitFor(std::chrono::seconds(1));
    return 0;
  }
  if (result == CURLE_OK && m_state->Remaining() == 0) return 0;
  if (!goesOn && m_state) m_mustRestart = true;
  return result == CURLE_OK ? CURLE_PARTIAL_FILE : result;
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
  if (IsIntoMemory() || !m_hasNews) return {};
  m_hasNews = false;
  // The copy is older than the sync, so it never claims what isn't there.
  return
      [this, state = IsResumable() ? m_state->Write(params.keyText) : std::string()]() -> int32_t {
        if (!m_data.Sync()) return kNotWritten;
        const bool isKept = state.empty() || m_statePath.empty() ||
                            Welm::ReplaceFile(m_statePath, state, 0600, kTemporary);
        if (!isKept) {
          Welm::Log(Welm::LogLevel::Info, "[commuter] a download goes on without its state file");
        }
        return 0;
      };
}

int32_t commuter_dnldsession::Settle(int32_t result) {
  if (IsIntoMemory()) return result;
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
    RemoveState();
    return 0;
  }
  RemoveFiles();
  return kNotWritten;
}

void commuter_dnldsession::RemoveState() {
  Welm::Files().Remove(m_statePath);
  Welm::Files().Remove(m_statePath + kTemporary);  // of a run that was killed
}

void commuter_dnldsession::RemoveFiles() {
  RemoveState();
  Welm::Files().Remove(m_name.Path());
}

}  // namespace commuter
