#pragma once

#include "httprequest/http_request.h"
#include "net_diagnostic_sink.h"

/// For requests that were sent to diagnose the network. They carry the text "kind;call id" as their
/// user data, and without both parts nothing is reported.
void ReportWebRequest(INetDiagnosticSink& sink,
                      const NV_webservice::httprequest::CHttpRequest& request, int32_t outcome);
