// How long servers may take for an answer.
#pragma once

#include <cstdint>

namespace NV_webservice::httprequest {
class CHttpRequest;
}

/// In seconds, by what the request is for; 0 for transfers that may take as long as they need.
int64_t TimeLimitOf(const NV_webservice::httprequest::CHttpRequest& request);
