#include "commuter/upload.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <tuple>

#include "commuter/context.h"
#include "crypto/core/hashes.h"
#include "crypto/encodings.h"
#include "httprequest/http_request.h"
#include "platform/json.h"
#include "platform/log.h"

namespace commuter {
namespace {

constexpr int64_t kTooLarge = 8'589'934'592;
constexpr auto kLongestHash = std::chrono::seconds(10);
constexpr int kMostRestarts = 3;
constexpr int64_t kFirstPartLimit = 131'072, kPartLimit = 65'536;  // bytes per second

/// "https://host:port" of a URL; empty when it has no host.
std::string SiteOf(const std::string& url) {
  const size_t host = url.find("://");
  if (host == url.npos) return {};
  const size_t end = url.find_first_of("/?#", host + 3);
  return end == host + 3 ? std::string() : url.substr(0, end);
}

/// Nothing for a file that can't be read.
FileVersion VersionOf(const Welm::File& file) {
  struct stat status {};
  if (fstat(file.Descriptor(), &status) != 0) return {};
  return {.size = status.st_size,
          .time = int64_t(status.st_mtim.tv_sec) * 1'000'000 + status.st_mtim.tv_nsec / 1000};
}

void AddField(curl_mime* form, const char* name, const std::string& value) {
  curl_mimepart* const part = curl_mime_addpart(form);
  curl_mime_name(part, name);
  curl_mime_data(part, value.data(), value.size());
}

/// For an id that the server may have escaped already.
std::string EscapedOnce(const std::string& id) {
  std::string plain;
  crypto::UrlUnescape(id, plain);
  return crypto::UrlEscape(plain);
}

bool IsOneLine(const std::string& text) {
  return text.find_first_of("\r\n") == text.npos;
}

}  // namespace

commuter_upldsession::commuter_upldsession(commuter_sink_t& sink,
                                           const commuter_session_params& params,
                                           CHttpRequest& request)
    : commuter_curlsession(sink, params, request), m_site(SiteOf(params.url)) {
  if (!HasFlag(kSingleStream)) AddSecondHandle();
  for (Attempt& attempt : m_attempts) attempt.session = this;
}

bool commuter_upldsession::IsSameAs(const commuter_session_params& other) const {
  const auto key = [](const commuter_session_params& each) {
    const UploadFileInfo& info = each.uploadInfo;
    return std::tie(each.localPath, info.channelType, info.extra, info.userJid, info.shareJid);
  };
  return key(params) == key(other);
}

int32_t commuter_upldsession::Prepare() {
  if (m_site.empty()) return kBadDescription;
  if (m_hasChanged && ++m_restarts > kMostRestarts) return kSourceBroken;
  m_state.reset();
  m_isConfirmed = m_hasChanged = false;
  m_source = Welm::File(params.localPath, O_RDONLY);
  m_version = VersionOf(m_source);
  m_wholeSize = m_version.size;
  if (m_version.size < 1 || m_version.size >= kTooLarge) return kSourceUnreadable;
  m_statePath = make_upload_state_path(params.localPath, params.uploadInfo);
  if (!LoadState()) m_digest = Digest();
  return 0;
}

bool commuter_upldsession::LoadState() {
  std::string bytes;
  UploadState state;
  if (!Welm::ReadFile(m_statePath, bytes) || !state.Read(bytes, params.keyText)) return false;
  if (FileVersion{state.fileSize, state.fileTime} != m_version) return false;
  m_digest = state.digest;
  m_state = std::move(state);
  return true;
}

/// Empty when it takes too long: the server can do without.
std::string commuter_upldsession::Digest() {
  const auto end = std::chrono::steady_clock::now() + kLongestHash;
  const auto isEnough = [&] { return isCancelled || std::chrono::steady_clock::now() > end; };
  std::string digest;
  return crypto::Sha256File(m_source, digest, isEnough) ? crypto::ToHex(digest) : "";
}

bool commuter_upldsession::HasWorkFor(const commuter_handle& handle) const {
  if (m_isDone) return false;
  if (m_state && m_state->HasFree()) return !handle.isSecond || m_isConfirmed;
  const bool isSending = m_attempts[0].part || m_attempts[1].part;
  return !handle.isSecond && !isSending;
}

void commuter_upldsession::Rearm(commuter_handle& handle) {
  Attempt& attempt = AttemptOf(handle);
  attempt.reply.clear();
  if (!m_state) {
    attempt.step = kAsk;
    Ask(handle);
  } else if (m_state->HasFree()) {
    attempt.step = kSend;
    SendPart(handle, *m_state->FirstFree());
  } else {
    attempt.step = kConclude;
    Conclude(handle);
  }
}

void commuter_upldsession::Ask(commuter_handle& handle) {
  const UploadFileInfo& info = params.uploadInfo;
  Json::Value json = info.metadata.isObject() ? info.metadata : Json::Value(Json::objectValue);
  json["channelType"] = info.channelType;
  json["length"] = Json::Int64(m_version.size);
  json["fileName"] = std::string(info.fileName);
  json["userJid"] = std::string(info.userJid);
  json["guid"] = std::string(info.guid);
  json["shareJid"] = std::string(info.shareJid);
  if (!info.contentType.empty()) json["contentType"] = std::string(info.contentType);
  if (!m_digest.empty()) json["digest"] = m_digest;
  handle.SendJson(m_site + "/upload/init", Welm::WriteJson(json));
}

void commuter_upldsession::SendPart(commuter_handle& handle, UploadPart& part) {
  Attempt& attempt = AttemptOf(handle);
  attempt.part = &part;
  part.isSending = true;
  part.sent = 0;
  const std::string number = std::to_string(&part - m_state->parts.data() + 1);
  const std::string id = "uploadid=" + EscapedOnce(m_state->uploadId);
  const std::string& path = m_state->serverPath;

  std::string url = m_site + "/upload/parts?";
  std::vector<std::string> lines = {"Quro-File-Size: " + std::to_string(part.length)};
  FormPtr form(curl_mime_init(handle.Easy()));
  if (path.empty()) {
    url += id;
    AddField(form.get(), "partnumber", number);
    AddField(form.get(), "metadata", m_state->metadata);
  } else {
    url += "partNumber=" + number + "&" + id;
    lines.push_back("Quro-File-Path: " + path);
  }
  if (params.uploadInfo.validate && number == "1") url += "&validate=true";
  curl_mimepart* const content = curl_mime_addpart(form.get());
  curl_mime_name(content, "partContent");
  curl_mime_filename(content, params.uploadInfo.fileName.c_str());
  curl_mime_data_cb(content, part.length, ReadPart, SeekPart, nullptr, &attempt);
  handle.SendForm(url, std::move(form), lines);
}

void commuter_upldsession::Conclude(commuter_handle& handle) {
  std::string url = m_site + "/upload/complete?uploadid=" + EscapedOnce(m_state->uploadId);
  if (!params.uploadInfo.ops.empty()) url += "&ops=" + params.uploadInfo.ops;
  Json::Value json;
  json["metadata"] = m_state->metadata;
  int number = 0;
  for (const UploadPart& part : m_state->parts) json["etags"][std::to_string(++number)] = part.tag;
  handle.SendJson(url, Welm::WriteJson(json));
}

/// A file that has become shorter ends the attempt: the server would take what follows for it.
size_t commuter_upldsession::ReadPart(char* bytes, size_t size, size_t count, void* context) {
  auto* const attempt = static_cast<Attempt*>(context);
  commuter_upldsession& self = *attempt->session;
  UploadPart& part = *attempt->part;
  const size_t wanted = std::min<size_t>(part.length - part.sent, size * count);
  if (wanted == 0) return 0;
  self.m_source.Seek(part.offset + part.sent, SEEK_SET);
  const ssize_t length = self.m_source.Read(bytes, wanted);
  self.m_isSourceBroken = length <= 0;
  if (self.m_isSourceBroken) return CURL_READFUNC_ABORT;
  part.sent += uint32_t(length);
  self.ReportProgress();
  return size_t(length);
}

/// After a redirect the part is sent again.
int commuter_upldsession::SeekPart(void* context, curl_off_t offset, int whence) {
  UploadPart& part = *static_cast<Attempt*>(context)->part;
  if (whence != SEEK_SET || offset < 0 || offset > part.length) return CURL_SEEKFUNC_FAIL;
  part.sent = uint32_t(offset);
  return CURL_SEEKFUNC_OK;
}

void commuter_upldsession::ReportProgress() const {
  if (!params.onProgress) return;
  int64_t sent = 0;
  for (const UploadPart& part : m_state->parts) sent += part.tag.empty() ? part.sent : part.length;
  params.onProgress(m_version.size, sent);
}

bool commuter_upldsession::OnBody(commuter_handle& handle, std::string_view bytes) {
  constexpr long kInvalid = 451;
  constexpr size_t kLongestReply = 1'048'576;
  std::string& reply = AttemptOf(handle).reply;
  if (reply.size() + bytes.size() > kLongestReply) return false;
  reply.append(bytes);
  const bool isWanted = !params.uploadInfo.validate || handle.Status() == kInvalid;
  if (handle.isSecond || !isWanted || !params.onBody) return true;
  return params.onBody(bytes.data(), bytes.size()) == bytes.size();
}

int32_t commuter_upldsession::OnDone(commuter_handle& handle, CURLcode result) {
  Attempt& attempt = AttemptOf(handle);
  UploadPart* const part = attempt.part;
  OnAbandoned(handle);
  if (m_isSourceBroken) return kSourceBroken;
  // The question may not follow every redirect that the file may.
  const bool wasHeldBack = result == CURLE_ABORTED_BY_CALLBACK && handle.Status() / 100 == 3;
  if (attempt.step == kAsk && wasHeldBack) return kLeftToEngine;
  // A connection that took something may break: the next one goes on from there.
  if (result != CURLE_OK) return part && std::exchange(m_hasMoved, false) ? 0 : result;
  const auto status = int32_t(handle.Status());
  if (status >= 300) return OnRefusal(attempt, status);
  if (attempt.step == kAsk) return OnAnswer(handle, attempt.reply);
  if (part) return OnPartSent(handle, *part);
  m_isDone = true;
  return 0;
}

void commuter_upldsession::OnAbandoned(commuter_handle& handle) {
  UploadPart* const part = std::exchange(AttemptOf(handle).part, nullptr);
  if (part) part->isSending = false;
}

/// With an answer that can't be used, the engine sends the file in one piece.
int32_t commuter_upldsession::OnAnswer(const commuter_handle& handle, const std::string& reply) {
  constexpr long kHasItAlready = 201;
  m_isConfirmed = true;
  m_isDone = handle.Status() == kHasItAlready;
  if (m_isDone) return 0;
  Json::Value json;
  UploadState state;
  Welm::ParseJson(reply, json);
  Welm::Take(
      json,
      {{"metadata", state.metadata}, {"uploadid", state.uploadId}, {"path", state.serverPath}});
  const bool isUsable =
      !state.metadata.empty() && !state.uploadId.empty() && IsOneLine(state.serverPath);
  if (!isUsable) return kLeftToEngine;
  state.createdAt = Welm::Time::Now();
  state.fileSize = m_version.size;
  state.fileTime = m_version.time;
  state.digest = m_digest;
  state.Divide();
  m_state = std::move(state);
  m_hasNews = true;
  return 0;
}

int32_t commuter_upldsession::OnPartSent(const commuter_handle& handle, UploadPart& part) {
  part.tag = handle.ReplyHeader("x-qm-etag");
  if (part.tag.empty()) return kBadReply;
  m_hasChanged = VersionOf(m_source) != m_version;  // the server would get parts of both
  m_isConfirmed = m_hasMoved = m_hasNews = true;
  ReportProgress();
  return 0;
}

int32_t commuter_upldsession::OnRefusal(const Attempt& attempt, int32_t status) {
  const bool wantsLogin = status == 401 || status == 403 || status == 407;
  if (attempt.step == kAsk) return wantsLogin ? status : kLeftToEngine;
  const bool isForgotten = status >= 500 || status == 400 || status == 404;
  const bool isOfAnotherRun = !m_isConfirmed || attempt.step == kConclude;
  if (!isForgotten || !isOfAnotherRun || ++m_restarts > kMostRestarts) return status;
  // The server no longer knows the upload, so it is asked for a new one.
  m_state.reset();
  m_isConfirmed = false;
  m_hasNews = true;
  return 0;
}

std::function<int32_t()> commuter_upldsession::Commit() {
  if (!m_hasNews || m_statePath.empty()) return {};
  m_hasNews = false;
  return [path = m_statePath, state = m_state ? m_state->Write(params.keyText) : std::string()] {
    if (state.empty()) {
      Welm::Files().Remove(path);
    } else if (!Welm::ReplaceFile(path, state)) {
      Welm::Log(Welm::LogLevel::Info, "[commuter] an upload goes on without its state file");
    }
    return 0;
  };
}

/// Where uploads have stalled time and again, they go slowly.
int64_t commuter_upldsession::SpeedLimit(bool isLimited) const {
  const int64_t limit = commuter_curlsession::SpeedLimit(isLimited);
  const bool hasStalled = m_state && m_state->ends >= 2 && m_state->lastResult == kExpired;
  if (!hasStalled) return limit;
  const int64_t cap = m_isConfirmed ? kPartLimit : kFirstPartLimit;
  return limit ? std::min(limit, cap) : cap;
}

/// The server needs its time to join the parts, and would do it twice if it was asked again.
int64_t commuter_upldsession::Patience() const {
  return m_attempts[0].step == kConclude ? 120 : commuter_curlsession::Patience();
}

int32_t commuter_upldsession::Settle(int32_t result) {
  m_source.Close();
  if (m_statePath.empty()) return result;
  if (m_state && IsKept(result)) {
    ++m_state->ends;
    m_state->lastResult = int16_t(result);
  } else {
    m_state.reset();
  }
  m_hasNews = true;
  Commit()();
  return result;
}

}  // namespace commuter
