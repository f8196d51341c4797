// Where redirects may lead a request, and what it takes along.
#include "httprequest/curl_request.h"
#include "httprequest/header_lines.h"
#include "httprequest/own_domains.h"
#include "httprequest/transfer_log.h"
#include "httprequest/url_parts.h"
#include "platform/log.h"

namespace NV_webservice::httprequest {

/// Empty when there was no redirect.
Welm::CStringT CNVCUrlRequest::RedirectTarget() const {
  CURL* const handle = m_handle.get();
  if (!Info<long>(handle, CURLINFO_REDIRECT_COUNT)) return {};
  return Info<const char*>(handle, CURLINFO_EFFECTIVE_URL);
}

bool CNVCUrlRequest::MayFollowRedirect() {
  const Welm::CStringT target = RedirectTarget();
  const bool becomesReadable =
      m_attempt.BecomesReadable(IsHttps(target.empty() ? m_info.url : target));
  if (target.empty()) return true;
  if (becomesReadable && m_info.method != kGet) {
    m_attempt.EndWithRedirect();
    return false;
  }
  if (MayKnowUser(target, m_info.announcedHosts.get())) return true;
  const bool isSameHost = CertifiedHost(target) == CertifiedHost(m_info.url);
  if (isSameHost && !becomesReadable) return true;

  // The fields of a form tell as much as headers do, and nobody asks for them without all of them.
  // So do texts for a server that may know the user.
  const bool hasFiles =
      !m_info.uploadFiles.empty() || !m_info.formParts.empty() || !m_info.formItems.empty();
  const bool hasFields = !m_info.params.empty() && !hasFiles;
  const bool hasText =
      (m_info.postData || m_tellsOfFile) && MayKnowUser(m_info.url, m_info.announcedHosts.get());
  if (m_info.method != kGet && (hasFields || hasText)) {
    m_attempt.EndWithRedirect();
    return false;
  }

  // A request whose logins follow redirects stays at home when it carries the client's identity.
  const bool leavesHome = IsQuroServiceUrl(m_info.url) && !IsQuroServiceUrl(target);
  if (leavesHome && m_info.policy.unrestrictedAuth && m_info.carriesIdentity) {
    Welm::Log(Welm::LogLevel::Info,
              "[CNVCUrlRequest::my_curl_sockopt_callback] disable redirect request. fd: ",
              Info<curl_socket_t>(m_handle.get(), CURLINFO_ACTIVESOCKET),
              " This:", reinterpret_cast<uintptr_t>(this), " redirectUrl:", MaskURL(target));
    return false;
  }
  ForgetUser();
  return true;
}

/// For the rest of the way, wherever it leads.
void CNVCUrlRequest::ForgetUser() {
  curl_slist* headers = nullptr;
  for (const curl_slist* each = m_headers.get(); each; each = each->next) {
    if (!IsForAnybody(each->data)) continue;
    if (curl_slist* longer = curl_slist_append(headers, each->data)) headers = longer;
  }
  CURL* const handle = m_handle.get();
  curl_easy_setopt(handle, CURLOPT_HTTPHEADER, headers);
  m_headers.reset(headers);
  curl_easy_setopt(handle, CURLOPT_COOKIE, nullptr);
  curl_easy_setopt(handle, CURLOPT_UNRESTRICTED_AUTH, 0L);
}

}  // namespace NV_webservice::httprequest
