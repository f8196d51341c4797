// Questions that end at the user: certificates, and logins of proxies.
#include <curl/curl.h>

#include "httprequest/transfer_log.h"
#include "platform/log.h"
#include "qNet/cert_description.h"
#include "qNet/client.h"

namespace qNet {

using NV_webservice::httprequest::Quoted;

constexpr int32_t kRefusedByUser = 68;
constexpr int kCertificateLog = 1008;

bool UrlRequestClient::GetSSLVerifyInfo(SSLVerifyInfo& info, int32_t kind) {
  if (!m_questions) return false;
  m_questions->GetSSLVerifyInfo(info, kind);
  if (info._legacyFingerprintWhitelist.empty()) {
    info._legacyFingerprintWhitelist = m_acceptedCertificates;
  }
  return true;
}

bool UrlRequestClient::MayAskAboutCertificate(const CHttpRequest& request) {
  const int32_t code = request.GetCurlCode();
  const bool wasRefused =
      code == CURLE_PEER_FAILED_VERIFICATION || code == CURLE_SSL_INVALIDCERTSTATUS;
  if (!wasRefused || !m_questions || !request.IsCertWarningAllowed()) return false;
  SSLVerifyInfo settings;
  return !(GetSSLVerifyInfo(settings, 1) && settings.strict);
}

/// True: the user is asked, and a copy of the request waits for the answer.
bool UrlRequestClient::AskAboutCertificate(const CHttpRequest& request) {
  if (!MayAskAboutCertificate(request)) return false;
  const CertQuestion question{ReadCertDescription(request.GetCertInfo()), request.GetRequestID(),
                              request.GetURL(), request.GetCertInfo()};
  const CertItem& item = question.item;
  Welm::LogFrom(kCertificateLog, Welm::LogLevel::Info,
                "[qWebService/qNet/qUrlRequestClient::RequestHandledSwitch] ",
                " %VTLS% failed, url:", NV_webservice::httprequest::MaskURL(question.url),
                ";this:", request.GetCurlRequestKey(), ";req:", question.requestId,
                ";Issuer:", Quoted(item.issuer), ";IssuerOrg:", Quoted(item.issuerOrgName),
                ";IssuedTo:", Quoted(item.subject), ";SN:", item.serialNumber,
                ";CAFP:", item.caFingerPrint, ";FP:", item.fingerPrint, ";Host:", item.requestHost,
                ";IssuedOn:", item.validStart, ";ExpiresOn:", item.validExpiry,
                ";ErrCode:", item.error);
  if (!item.IsConfirmable()) {
    Welm::Log(Welm::LogLevel::Info,
              "[UrlRequestClient::RequestHandledSwitch] Cert verified failed, do not popup the "
              "warning dialog because of the cert is invalid (maybe issuer or CN is empty).");
    return false;
  }
  AddPendingRequest(request.Clone(), kForCertificate);  // at first: the answer may come at once
  if (m_questions->ConfirmCertItem(question)) return true;
  m_parked.TakeById(question.requestId);
  return false;
}

void UrlRequestClient::VTLS_ConfirmAcceptCertItem(const CertItem& item, int32_t accept,
                                                  int32_t permanent) {
  Welm::Log(Welm::LogLevel::Info, "[UrlRequestClient::VTLS_ConfirmAcceptCertItem] accept:", accept,
            " permanent:", permanent, " for cert SN:", item.serialNumber, " ISSUER:", item.issuer,
            " CAFP:", item.caFingerPrint, " FP:", item.fingerPrint, " Host:", item.requestHost);
  const bool isAccepted = accept && item.IsConfirmable();
  if (isAccepted) AddAcceptedCertificates({item});
  m_parked.TakeEach(kForCertificate, {}, [&](RequestPtr request) {
    if (isAccepted) {
      auto policy = request->GetConnectionPolicy();
      policy.raceWon = !policy.raceId.empty();  // else nobody would have been asked
      request->SetConnectionPolicy(policy);
      return HandOverParked(std::move(request));
    }
    request->SetCurlCode(kRefusedByUser);
    RequestHandledSwitch(*request, false);
  });
}

void UrlRequestClient::AddAcceptedCertificates(const std::vector<CertItem>& items) {
  for (const CertItem& item : items) {
    if (item.fingerPrint.empty() || item.requestHost.empty()) continue;
    Welm::CStringT host = item.requestHost;
    Welm::welm_astr_lwr(host);  // what was accepted long ago may stand there as it was typed
    const Welm::CStringT entry = item.fingerPrint + "@" + host + ";";
    if (m_acceptedCertificates.Find(entry) < 0) m_acceptedCertificates += entry;
  }
  m_sink->AddTrustedCertificate(m_acceptedCertificates);
}

int32_t UrlRequestClient::PromptToInputProxyAuth(const Welm::CStringT& host, int32_t port,
                                                 const Welm::CStringT& description) {
  return m_questions ? m_questions->PromptToInputProxyAuth(host, port, description) : 0;
}

Welm::Worker* UrlRequestClient::GetDetectWorker() {
  return m_questions ? m_questions->GetDetectWorker() : nullptr;
}

void UrlRequestClient::UserInputUsernamePasswordForProxy(const Welm::CStringT& host, int32_t port,
                                                         const Welm::CStringT& user,
                                                         const Welm::CStringT& password,
                                                         int32_t cancel, int32_t save) {
  Welm::Log(Welm::LogLevel::Info,
            "[UrlRequestClient::UserInputUsernamePasswordForProxy] "
            "UserInputUsernamePasswordForProxy; [",
            host, ":", port, "];cancel:", cancel, ";User:", user.empty() ? "none" : "given");
  if (!cancel) {
    m_proxies->StoreProxyCredentials(
        {NV_webservice::httprequest::kHttpProxy, host, port, user, password});
  }
  if (save) m_proxies->SaveProxyCredentials();
  if (m_runner) m_runner->OnProxyCredentialInput(cancel);
}

}  // namespace qNet
