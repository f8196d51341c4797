#include "qWebService/web_request_report.h"

void ReportWebRequest(INetDiagnosticSink& sink,
                      const NV_webservice::httprequest::CHttpRequest& request, int32_t outcome) {
  constexpr int32_t kDiagnostic = 252, kCertificateDiagnostic = 253;
  if (request.m_type != kDiagnostic && request.m_type != kCertificateDiagnostic) return;
  const auto* const tag = std::any_cast<Welm::CStringT>(&request.m_userData);
  const size_t separator = tag ? tag->find(';') : std::string::npos;
  if (separator == std::string::npos) return;

  const Welm::CStringT kind = tag->substr(0, separator);
  const std::string callId = tag->substr(separator + 1);
  if (kind.empty() || callId.empty()) return;
  // One that was given up has no record yet.
  const Json::Value* const record = request.GetDiagnostics();
  Json::Value report = record ? *record : Json::objectValue;
  report["st_js_call_id"] = callId;
  report["domain"] = std::string(request.GetURL());
  sink.OnDiagnosticReport(kind, outcome, report);
}
