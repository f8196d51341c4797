#include "commuter/handle.h"

#include <new>
#include <utility>

#include "commuter/session.h"
#include "httprequest/curl_request.h"
#include "httprequest/http_request.h"
#include "platform/numbers.h"

namespace commuter {
namespace {

constexpr long kBuffer = 524'288;
/// In milliseconds. A connection that has died must end before the session does, which then goes on
/// with another one.
constexpr unsigned kLongestSilence = 15'000;

}  // namespace

commuter_handle::commuter_handle(commuter_curlsession& session, std::unique_ptr<CHttpRequest> own)
    : session(session), request(*own), isSecond(true), m_own(std::move(own)) {}

commuter_handle::~commuter_handle() = default;

CURL* commuter_handle::Easy() const {
  return request.Transfer().Handle();
}

bool commuter_handle::MayBeSent() const {
  return state == kIdle || (state == kWaiting && due <= Clock::now());
}

void commuter_handle::WaitFor(std::chrono::milliseconds time) {
  state = kWaiting;
  due = Clock::now() + time;
}

/// What an earlier attempt has left would go out again: its verb, its form, its range.
void commuter_handle::Begin(const std::string& url) {
  CURL* const handle = Easy();
  curl_easy_setopt(handle, CURLOPT_URL, url.c_str());
  curl_easy_setopt(handle, CURLOPT_CUSTOMREQUEST, nullptr);
  curl_easy_setopt(handle, CURLOPT_MIMEPOST, nullptr);
  curl_easy_setopt(handle, CURLOPT_HTTPGET, 1L);
  curl_easy_setopt(handle, CURLOPT_RANGE, nullptr);
  curl_easy_setopt(handle, CURLOPT_BUFFERSIZE, kBuffer);
  curl_easy_setopt(handle, CURLOPT_UPLOAD_BUFFERSIZE, kBuffer);
  curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, OnBody);
  curl_easy_setopt(handle, CURLOPT_WRITEDATA, this);
  curl_easy_setopt(handle, CURLOPT_SOCKOPTDATA, &kLongestSilence);
  curl_easy_setopt(handle, CURLOPT_NOPROGRESS, 0L);
  curl_easy_setopt(handle, CURLOPT_XFERINFOFUNCTION, OnProgress);
  curl_easy_setopt(handle, CURLOPT_XFERINFODATA, this);
  request.Transfer().SetTellsOfFile(false);
  m_form.reset();
}

void commuter_handle::Load(int64_t offset, int64_t length) {
  Begin(request.GetURL());
  if (length == 0) return;
  const std::string range = std::to_string(offset) + "-" + std::to_string(offset + length - 1);
  curl_easy_setopt(Easy(), CURLOPT_RANGE, range.c_str());
}

void commuter_handle::SendJson(const std::string& url, const std::string& json) {
  Begin(url);
  CURL* const handle = Easy();
  curl_easy_setopt(handle, CURLOPT_POST, 1L);
  curl_easy_setopt(handle, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(json.size()));
  curl_easy_setopt(handle, CURLOPT_COPYPOSTFIELDS, json.data());
  request.Transfer().SetTellsOfFile(true);
  request.Transfer().AddHeaderLines({"Content-Type: application/json"});
}

void commuter_handle::SendForm(const std::string& url, FormPtr form,
                               const std::vector<std::string>& headerLines) {
  Begin(url);
  m_form = std::move(form);
  curl_easy_setopt(Easy(), CURLOPT_MIMEPOST, m_form.get());
  curl_easy_setopt(Easy(), CURLOPT_CUSTOMREQUEST, "PUT");
  request.Transfer().AddHeaderLines(headerLines);
}

long commuter_handle::Status() const {
  long status = 0;
  curl_easy_getinfo(Easy(), CURLINFO_RESPONSE_CODE, &status);
  return status;
}

int32_t commuter_handle::Refusal() const {
  const auto status = int32_t(Status());
  return status / 100 == 2 ? int32_t(kBadReply) : status;  // it succeeded, and brought no file
}

ContentRange commuter_handle::Range() const {
  ContentRange range;
  const std::string text = ReplyHeader("Content-Range");
  const size_t blank = text.find(' '), dash = text.find('-'), slash = text.find('/');
  if (blank > dash || dash > slash || slash == text.npos) return range;
  Welm::ReadNumber(text.substr(blank + 1, dash - blank - 1), range.begin);
  Welm::ReadNumber(text.substr(slash + 1), range.total);
  return range;
}

std::string commuter_handle::Validator() const {
  const std::string tag = ReplyHeader("ETag");
  return tag.empty() ? ReplyHeader("Last-Modified") : tag;
}

std::string commuter_handle::ReplyHeader(std::string_view name) const {
  return request.Transfer().ReplyHeader(name);
}

bool commuter_handle::CameThroughTunnel() const {
  long status = 0;
  curl_easy_getinfo(Easy(), CURLINFO_HTTP_CONNECTCODE, &status);
  return status / 100 == 2;
}

size_t commuter_handle::OnBody(char* bytes, size_t size, size_t count, void* handle) {
  auto* const self = static_cast<commuter_handle*>(handle);
  const size_t length = size * count;
  try {
    return self->session.OnBody(*self, {bytes, length}) ? length : 0;
  } catch (const std::bad_alloc&) {
    return 0;  // the attempt ends, and nothing it brought is lost
  }
}

/// On a slow line libcurl needs long for what it has been given at once, and that is no standstill.
int commuter_handle::OnProgress(void* handle, curl_off_t, curl_off_t loaded, curl_off_t,
                                curl_off_t sent) {
  auto* const self = static_cast<commuter_handle*>(handle);
  const curl_off_t before = std::exchange(self->m_moved, loaded + sent);
  if (self->m_moved != before) self->session.NoteActivity();
  return 0;
}

}  // namespace commuter
