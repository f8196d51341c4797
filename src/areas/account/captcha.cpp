#include "areas/account/captcha.h"

#include <google/protobuf/io/coded_stream.h>
#include <google/protobuf/wire_format_lite.h>
#include <response.pb.h>

#include <algorithm>

#include "httprequest/own_domains.h"
#include "httprequest/transfer_log.h"
#include "platform/files.h"
#include "platform/guid.h"
#include "platform/log.h"
#include "requests/web_files.h"
#include "web_service_host_app.h"

using NV_webservice::httprequest::IsOwnDomainURL;
using NV_webservice::httprequest::MaskURL;

namespace {

constexpr int32_t kDownload = 96;
constexpr uint32_t kMostAttempts = 3;

constexpr int32_t kWanted = 7300, kWantedAgain = 7303;

bool IsChallenge(int32_t resultCode) {
  return resultCode == kWanted || resultCode == kWantedAgain;
}

/// A new name, which nobody can guess.
Welm::CStringT MakeRecaptchaFilePath() {
  const Welm::CStringT folder =
      Welm::CFileName::GetSpecialDirectory(Welm::CFileName::kDataFolder, 1) + "/recaptcha";
  Welm::Files().MakeFolder(folder, 0700);
  return folder + "/" + Welm::WelmGUID().GetStr(1);
}

void Remove(const Welm::CStringT& path) {
  if (!path.empty() && Welm::welm_safe_path(path)) Welm::Files().Remove(path);
}

/// Only the addresses stay. A download that is under way removes its file itself.
void ResetFiles(Account& account) {
  for (CaptchaState::File* const file : {&account.captcha.audio, &account.captcha.image}) {
    Remove(file->path);
    *file = {.url = file->url};
  }
}

void EndHeldRequests(Account& account) {
  if (!account.hub.client) return;
  account.hub.client->FlushPendingRequests(qNet::kForCaptcha, true, MarkAsCancelled);
}

bool HasArrived(const Account::CHttpRequest& request, bool failed) {
  return !failed && request.GetHttpStatus() == 200 && !request.GetDownloadFilePath().empty();
}

/// The answer stands in a header, where a line break would begin another one.
Welm::CStringT OneLine(Welm::CStringT text) {
  std::erase_if(text, [](char c) { return c == '\r' || c == '\n' || c == '\0'; });
  return text;
}

}  // namespace

bool MarkAsCancelled(Account::CHttpRequest& request) {
  constexpr int32_t kCancelled = 9;  // CURLE_REMOTE_ACCESS_DENIED, which hosts know as this
  request.SetCurlCode(kCancelled);
  return true;
}

void EndCaptcha(Account& account) {
  EndHeldRequests(account);
  ResetFiles(account);
  account.captcha = {};
}

int32_t PeekResultCode(std::string_view body) {
  using google::protobuf::internal::WireFormatLite;
  google::protobuf::io::CodedInputStream stream(reinterpret_cast<const uint8_t*>(body.data()),
                                                int(body.size()));
  constexpr uint32_t kResult = 1 << 3;
  while (const uint32_t tag = stream.ReadTag()) {
    uint64_t code = 0;
    if (tag == kResult) return stream.ReadVarint64(&code) ? int32_t(code) : 0;
    if (!WireFormatLite::SkipField(&stream, tag)) return 0;
  }
  return 0;
}

Captcha::Captcha(Account& account) : m_account(account) {
  account.hub.HoldForCaptcha = [this](CHttpRequest& request) { return Hold(request); };
}

// The challenge.

bool Captcha::Hold(CHttpRequest& request) {
  if (request.GetHttpStatus() != 200 || !m_account.hub.user.Owns(request)) return false;
  if (!m_account.hub.context.m_pAppInstance) return false;  // nobody could show it
  if (!IsChallenge(PeekResultCode({request.GetResponseData(), request.GetResponseDataSize()}))) {
    return false;
  }
  Reply reply(request, false);
  const auto* const message = reply.Message();
  if (!message || !IsChallenge(message->result()) || !m_account.hub.client) return false;
  RequestPtr again = request.Clone();
  for (const auto& [name, cookie] : m_account.hub.context.TakeOverReplyCookies(request)) {
    again->AddCookie(name, cookie.value);
  }
  if (message->result() == kWantedAgain) State().isAgain = true;
  const Welm::CStringT image = WithHttps(message->client_recapcha().recapcha_image_url());
  const Welm::CStringT audio = WithHttps(message->client_recapcha().recapcha_audio_url());
  if (!IsOwnDomainURL(image) || !IsOwnDomainURL(audio)) {
    Welm::Log(Welm::LogLevel::Info,
              "CNVWebService::RequestHandledSwitch invalid recaptcha, image url: ", MaskURL(image),
              " audio url: ", MaskURL(audio));
    return false;
  }
  const bool isSame = State().image.url == image && State().audio.url == audio;
  State().image.url = image;
  State().audio.url = audio;
  m_account.hub.client->AddPendingRequest(std::move(again), qNet::kForCaptcha);
  const bool isUnderWay = HasFiles() || (isSame && IsLoading());
  if (!isUnderWay && !DownloadBoth()) GiveUp();
  return true;
}

void Captcha::ConfirmRecaptchaChallenge(const Text& answer, int32_t cancel) {
  if (!m_account.hub.client) return;
  Welm::Log(Welm::LogLevel::Info, "[CNVWebService::ConfirmRecaptchaChallenge] cancel:", cancel,
            " length of the answer:", answer.size());
  ResetFiles(m_account);
  State().isAgain = State().isRefresh = false;
  if (cancel) return EndHeldRequests(m_account);

  const Text name = "X-QM-RECAPTCHA", value = OneLine(answer);
  m_account.hub.client->FlushPendingRequests(qNet::kForCaptcha, false, [&](CHttpRequest& request) {
    request.AddHeaderEx(name + ": " + value, name, value, 0);
    CNVWebServiceContext& context = m_account.hub.context;
    if (context.MayKnowUser(request.GetURL())) context.AddStoredCookies(request);
    return true;
  });
}

// Its two files.

bool Captcha::HasFiles() const {
  const auto isThere = [](const File& file) { return file.state == File::kDone; };
  return isThere(m_account.captcha.image) && isThere(m_account.captcha.audio);
}

bool Captcha::IsLoading() const {
  const CaptchaState& captcha = m_account.captcha;
  return captcha.image.state == File::kRunning || captcha.audio.state == File::kRunning;
}

int Captcha::RestartRecaptchaDownloads() {
  return DownloadBoth();
}

bool Captcha::DownloadBoth() {
  ResetFiles(m_account);
  State().isRefresh = false;
  return Download(State().audio) && Download(State().image);
}

int Captcha::RefreshRecaptchaFiles() {
  const auto mayBeLoaded = [](const File& file) {
    return !file.url.empty() && file.state != File::kRunning && file.attempts < kMostAttempts;
  };
  if (!mayBeLoaded(State().audio) || !mayBeLoaded(State().image)) return 0;
  ResetFiles(m_account);
  State().isRefresh = true;
  return Download(State().audio) && Download(State().image);
}

/// False when it isn't possible, or was tried often enough.
bool Captcha::Download(File& file) {
  if (file.url.empty() || file.state == File::kRunning) return false;
  while (file.attempts < kMostAttempts) {
    ++file.attempts;
    if (StartDownload(file)) return true;
  }
  return false;
}

bool Captcha::StartDownload(File& file) {
  file.path = MakeRecaptchaFilePath();
  file.state = File::kRunning;
  const auto done = [this, &file, path = file.path](const CHttpRequest& request, bool failed) {
    if (file.path != path) return Remove(path);  // nobody wants it any more
    OnDownloaded(file, request, failed);
  };
  const auto make = [&](const Text&) {
    return GetWebFile(m_account.hub.context, file.url, kDownload).ToFile(file.path, 0, {}).Finish();
  };
  Text requestId;
  const bool isStarted = m_account.Race(requestId, {}, make, done);
  if (!isStarted) file.state = File::kFailed;
  return isStarted;
}

void Captcha::OnDownloaded(File& file, const CHttpRequest& request, bool failed) {
  file.state = HasArrived(request, failed) ? File::kDone : File::kFailed;
  if (file.state == File::kFailed && !Download(file)) {
    GiveUp();
  } else if (HasFiles()) {
    ReportFiles();
  }
}

void Captcha::ReportFiles() {
  const int32_t isRefresh = State().isRefresh;
  const RecaptchaFilesResult_s files{State().image.path, State().audio.path, State().isAgain,
                                     isRefresh, isRefresh};
  if (isRefresh) {
    State().isRefresh = false;
    for (File* const file : {&State().image, &State().audio}) {
      *file = {.url = file->url, .path = file->path};
    }
  }
  INVWebServiceHostApp* const host = m_account.hub.context.m_pAppInstance;
  if (host) host->OnRecaptchaFilesResult(files);
}

/// A captcha that can't be shown can't be solved. After a refresh it is the host who decides.
void Captcha::GiveUp() {
  INVWebServiceHostApp* const host = m_account.hub.context.m_pAppInstance;
  const bool isRefresh = std::exchange(State().isRefresh, false);
  ResetFiles(m_account);
  if (!isRefresh || !host) return EndHeldRequests(m_account);
  host->OnRecaptchaFilesResult({.isRefresh = 1});
}

// Files for the host.

int Captcha::DownloadFileForApp(const Text& url, const Text& localPath, Text& requestId) {
  HubCore& hub = m_account.hub;
  const auto done = [&hub](const CHttpRequest& request, bool failed) {
    INVWebServiceHostApp* const host = hub.context.m_pAppInstance;
    if (!host) return;
    host->OnDownloadFileForAppDone({request.GetDownloadFilePath(), request.GetURL(),
                                    request.GetRequestID(), HasArrived(request, failed)});
  };
  const auto make = [&](const Text&) {
    return GetWebFile(hub.context, url, kDownload).ToFile(localPath, 0, {}).Finish();
  };
  return m_account.Race(requestId, {}, make, done);
}
