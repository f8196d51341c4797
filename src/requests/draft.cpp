#include "requests/draft.h"

#include <json/value.h>

#include "crypto/encodings.h"
#include "httprequest/header_lines.h"
#include "platform/json.h"
#include "platform/machine.h"
#include "requests/private_texts.h"
#include "serialize/message_buffer.h"

using namespace NV_webservice::httprequest;

namespace {

/// Characters besides letters and digits that mean nothing special there.
constexpr std::string_view kInSegment = "-._~!$&'()*+,=:@";  // many servers drop what follows ";"
constexpr std::string_view kInQueryValue = "-._~!$'()*,;=:@/?";  // to servers, "+" is a blank

bool IsEscape(std::string_view text) {
  return text.size() >= 3 && isxdigit(uint8_t(text[1])) && isxdigit(uint8_t(text[2]));
}

/// Where "%" is harmless, that goes for escapes only: servers refuse an address with any other.
Welm::CStringT EscapeOthers(std::string_view text, std::string_view harmless) {
  Welm::CStringT escaped;
  for (const char& c : text) {
    const bool isHarmless =
        harmless.find(c) != harmless.npos && (c != '%' || IsEscape(text.substr(&c - text.data())));
    const bool isKept =
        (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || isHarmless;
    escaped += isKept ? Welm::CStringT(1, c) : crypto::UrlEscape({&c, 1});
  }
  return escaped;
}

/// On its way, a URL loses such steps, and what stands before "..". Many servers and proxies read
/// "%2F" as "/" there, too.
bool HasSteps(std::string_view escapedSegment) {
  std::string plain;
  crypto::UrlUnescape(escapedSegment, plain);
  plain = "/" + plain + "/";
  const bool mayHideSteps = escapedSegment.find("%00") != escapedSegment.npos;  // it ends `plain`
  return mayHideSteps || plain.find("/./") != plain.npos || plain.find("/../") != plain.npos;
}

/// One "/" between server and path. A server without a scheme is reached over https.
Welm::CStringT Join(const Welm::CStringT& server, std::string_view path) {
  Welm::CStringT url = server.Find("://") < 0 ? "https://" + server : server;
  if (path.empty()) return url;
  while (url.ends_with('/')) url.pop_back();
  return url + (path.front() == '/' ? "" : "/") + path;
}

bool IsURL(const Welm::CStringT& text) {
  Welm::CStringT scheme, host, path, query;
  return SplitURL(text, scheme, host, path, query);
}

}  // namespace

Escaped::Escaped(std::string_view plain) : text(crypto::UrlEscape(plain)) {}

Welm::CStringT QueryValueOf(const AsGiven& given) {
  return EscapeOthers(given.text, std::string(kInQueryValue) + "%{}[]");
}

Draft::Draft(CNVWebServiceContext& context, HttpMethod method, const Welm::CStringT& server,
             std::string_view path, int32_t type)
    // A whole address may hold another one in its query. A server has none to put a path behind.
    : m_context(context),
      m_url(path.empty() ? WithScheme(server) : Join(server, path)),
      m_request(std::make_unique<CHttpRequest>(type, m_url, method)),
      m_isRefused(server.empty() || !IsURL(m_url)) {}

Draft& Draft::RefuseIf(bool refused) {
  m_isRefused |= refused;
  return *this;
}

Draft& Draft::Method(HttpMethod method) {
  m_request->SetMethod(method);
  return *this;
}

Draft& Draft::Path(std::string_view path) {
  m_url = Join(m_url, path);
  return *this;
}

Draft& Draft::Link(const Welm::CStringT& url) {
  m_url = url;
  return RefuseIf(!IsURL(url));
}

Draft& Draft::Segment(std::string_view text) {
  return AddSegment(EscapeOthers(text, kInSegment));
}

Draft& Draft::Segment(const Escaped& text) {
  return AddSegment(text.text);
}

Draft& Draft::Segment(const AsGiven& text) {
  return AddSegment(SegmentOf(text));
}

Welm::CStringT Draft::SegmentOf(const AsGiven& text) {
  const Welm::CStringT escaped = EscapeOthers(text.text, std::string(kInSegment) + '%');
  RefuseIf(HasSteps(escaped));
  return escaped;
}

Draft& Draft::AddSegment(std::string_view escaped) {
  if (!m_url.ends_with('/')) m_url += '/';
  m_url += escaped;
  return RefuseIf(escaped.empty() || HasSteps(escaped));
}

Draft& Draft::Query(std::string_view name, std::string_view value) {
  return AddQuery(name, EscapeOthers(value, kInQueryValue));
}

Draft& Draft::Query(std::string_view name, const Escaped& value) {
  return AddQuery(name, value.text);
}

Draft& Draft::Query(std::string_view name, const AsGiven& value) {
  return AddQuery(name, QueryValueOf(value));
}

Draft& Draft::VersionQuery() {
  return Query("cv", Escaped(Welm::GetCurrentVersion()));
}

Draft& Draft::AddQuery(std::string_view name, std::string_view escaped) {
  m_url += m_url.find('?') == m_url.npos ? '?' : '&';
  m_url.append(name).append("=").append(escaped);
  return *this;
}

Draft& Draft::Param(const char* name, const Welm::CStringT& value) {
  m_request->AddParam(name, value);
  return *this;
}

Draft& Draft::Version() {
  AddClientVersionParam(*m_request);
  return *this;
}

Draft& Draft::Secret(const char* name, Welm::CSensitiveStringT secret) {
  m_secrets.emplace_back(name, std::move(secret));
  return *this;
}

Draft& Draft::Json(const ::Json::Value& json) {
  return Body(Welm::WriteJson(json), kJson);
}

Draft& Draft::Proto(const google::protobuf::MessageLite& message) {
  std::string bytes;
  RefuseIf(!SerializeProtoToBuffer(message, bytes));
  return Body(bytes, kProtobuf);
}

Draft& Draft::Body(std::string_view bytes, HttpBodyType type) {
  return RefuseIf(!m_request->SetPostData(bytes.data(), uint32_t(bytes.size()), 1, type));
}

Draft& Draft::FormFile(const Welm::CStringT& name, const Welm::CStringT& path,
                       const Welm::CStringT& contentType) {
  return RefuseIf(!m_request->AddFormFile(name, path, contentType));
}

Draft& Draft::FormBytes(const Welm::CStringT& name, const Welm::CStringT& fileName,
                        const Welm::CStringT& contentType, std::string_view bytes) {
  return RefuseIf(
      !m_request->AddFormBuffer(name, fileName, contentType, bytes.data(), int64_t(bytes.size())));
}

Draft& Draft::UploadFile(const Welm::CStringT& path) {
  m_request->AddUploadFile(path);
  return *this;
}

Draft& Draft::ParamsBesideFiles() {
  m_request->SetParamsAsMultipart(1);
  return *this;
}

Draft& Draft::Header(const Welm::CStringT& name, const Welm::CStringT& value) {
  if (!IsPrivate() && !IsForAnybody(name)) return *this;
  return RefuseIf(!m_request->AddHeader(name + ": " + value, name, value));
}

Draft& Draft::HeaderLine(const Welm::CStringT& line) {
  if (!IsPrivate() && !IsForAnybody(line)) return *this;
  return RefuseIf(!m_request->AddHeader(line));
}

Draft& Draft::VersionHeader() {
  AddClientVersionHeader(*m_request);
  return *this;
}

Draft& Draft::TrackingHeader() {
  return Header("x-qm-trackingid", m_request->GetRequestID());
}

Draft& Draft::Bearer(const Welm::CStringT& token) {
  if (!IsPrivate()) return *this;
  return RefuseIf(!m_request->AddBearerAuthorization(token));
}

Draft& Draft::Cookie(const Welm::CStringT& name, std::string_view value) {
  if (!IsPrivate()) return *this;
  return RefuseIf(!m_request->AddCookie(name, crypto::UrlEscape(value)));
}

Draft& Draft::Cookie(const Welm::CStringT& name, const AsGiven& value) {
  if (!IsPrivate()) return *this;
  return RefuseIf(value.text.find(';') != value.text.npos ||
                  !m_request->AddCookie(name, Welm::CStringT(value.text)));
}

Draft& Draft::UserAgent(const Welm::CStringT& agent) {
  if (!agent.empty()) m_request->SetUserAgent(agent);
  return *this;
}

Draft& Draft::Common(const HeaderChoice& choice) {
  m_common = choice;
  return *this;
}

Draft& Draft::NoCommonHeaders() {
  m_hasCommonHeaders = false;
  return *this;
}

Draft& Draft::With(void (CNVWebServiceContext::*add)(CHttpRequest&)) {
  (m_context.*add)(*m_request);
  return *this;
}

Draft& Draft::Id(const Welm::CStringT& id) {
  m_request->m_requestIdOverride = id;
  return *this;
}

Draft& Draft::TypedId(int32_t id) {
  m_request->SetTypedRequestId(id);
  return *this;
}

Draft& Draft::Policy(const ConnectionPolicy& policy) {
  m_request->SetConnectionPolicy(policy);
  return *this;
}

Draft& Draft::Gzip() {
  ResponseOptions options = m_request->GetResponseOptions();
  options.gzip = 1;
  m_request->EnableGzip(options);
  return *this;
}

Draft& Draft::ReplyHeaders() {
  m_request->EnableResponseHeaders();
  return *this;
}

Draft& Draft::ReplyOfAnySize() {
  m_request->SetNoSizeLimit(1);
  return *this;
}

Draft& Draft::QuietReply() {
  m_request->SetNoResponseBodyTrace(1);
  return *this;
}

Draft& Draft::ToFile(const Welm::CStringT& path, int32_t option, const ResponseOptions& options) {
  m_request->SetDownload(path, option);
  m_request->EnableGzip(options);
  // The system ends a path at its first zero byte, which would name another file.
  return RefuseIf(path.empty() || path.find('\0') != path.npos);
}

Draft& Draft::EndsWithOwner() {
  m_request->m_abortOnGiveUp = 1;
  return *this;
}

Draft& Draft::FreshConnection() {
  m_request->SetFreshConnect();
  return *this;
}

Draft& Draft::Resolve(const Welm::CStringT& entry) {
  m_request->AddResolveEntry(entry);
  return *this;
}

Draft& Draft::NoRedirects() {
  m_request->SetFollowLocation(0);
  return *this;
}

Draft& Draft::GiveUpAfter(int32_t seconds) {
  m_request->SetDelaySeconds(seconds);
  return *this;
}

Draft& Draft::NeverGiveUp() {
  ConnectionPolicy policy = m_request->GetConnectionPolicy();
  policy.holdSend = 1;
  return Policy(policy);
}

Draft& Draft::After(int32_t milliseconds) {
  m_request->SetDelay(milliseconds);
  return *this;
}

RequestPtr Draft::Finish() {
  if (m_isRefused) return nullptr;
  m_request->SetURL(m_url);
  m_request->SetAnnouncedHosts(m_context.GetAnnouncedHosts());  // for redirects
  if (m_hasCommonHeaders && !m_context.AddCommonHeaders(*m_request, m_common)) return nullptr;
  for (const auto& [name, secret] : m_secrets) {
    m_request->AddParam(name, Seal(secret.View(), m_request->GetSessionKey()));
  }
  return std::move(m_request);
}
