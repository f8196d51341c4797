#include "areas/account/account_calls.h"

#include "platform/machine.h"
#include "requests/classic_call.h"
#include "requests/draft.h"

namespace {

constexpr int32_t kReport = 560;

}  // namespace

void AccountCalls::ServeAbuseReport() {
  m_hub.completions.Add(kReport, [](Completions::CHttpRequest&, bool) {
    const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFSubmitTNSReport");
  });
}

int AccountCalls::SubmitTNSReport(const Welm::CStringT& reporterEmail,
                                  const Welm::CStringT& reporterName) {
  CNVWebServiceContext& context = m_hub.context;
  Json::Value report;
  report["eventFrom"] = "CLIENT";
  report["eventType"] = "1132";
  report["clientType"] = "Mac";
  report["reporterEmail"] = reporterEmail;
  report["reporterName"] = reporterName;
  report["deviceUuid"] = context.GetDeviceID();
  report["clientUuid"] = Escaped(context.GetClientGUID()).text;
  report["clientVersion"] = Welm::GetCurrentVersion();
  if (!m_hub.localAddress.empty()) report["ipAddr"] = m_hub.localAddress;
  Welm::CStringT requestId;
  return Submit(m_hub, requestId,
                Post(context, "tns/report/submit", kReport)
                    .Needs(reporterEmail)
                    .Needs(reporterName)
                    .With(&CNVWebServiceContext::AddClientID2Header)
                    .Json(report));
}
