// How long servers may take for an answer. Others have limits, too: business calls with
// `Draft::GiveUpAfter`, transfers in which nothing moves with `Patience` in commuter/session.h and
// with `g_patience` in httprequest/curl_request.cpp.
#pragma once

#include <cstdint>

namespace NV_webservice::httprequest {
class CHttpRequest;
}

/// In seconds, by what the request is for; 0 for transfers that may take as long as they need.
int64_t TimeLimitOf(const NV_webservice::httprequest::CHttpRequest& request);
