#include "core/hub_core.h"

#include "net_diagnostic_sink.h"

void HubCore::OnHttpRequestFinished(const CNVWebServiceContext::CHttpRequest& request,
                                    bool failed) {
  constexpr int32_t kSignIn = 1, kSignOut = 2, kFileDownload = 17, kSetPassword = 39;
  if (sinks.IsEmpty()) return;
  const int32_t status = request.GetHttpStatus(), type = request.m_type;
  // A new password signs its owner in, too, unless somebody else has come first.
  const bool isOvertaken = type == kSetPassword && user.HasSignedInSince(request);
  if (status == 200 && !isOvertaken) context.TakeOverReplyCookies(request);

  const bool mayRedirect = type == kSignIn || type == kSignOut || type == kSetPassword;
  const bool wasRedirected = status == 302 && !mayRedirect;
  if (type == kFileDownload || !(failed || wasRedirected)) return;
  sinks.Notify(&INVWebServiceSink::OnRequestIssue, request.GetURL(),
               failed ? INVWebServiceSink::kNoConnection : INVWebServiceSink::kRedirected,
               request.GetErrorCode());
}

bool HubCore::RunNetDiagHandler(const Welm::CStringT& key, int32_t kind,
                                const Welm::CStringT& record) {
  if (diagnosticListener) diagnosticListener->OnDiagnosticRecord(key, kind, record);
  return diagnosticListener != nullptr;
}
