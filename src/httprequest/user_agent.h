// How the client introduces itself.
#pragma once

#include "platform/text.h"

namespace NV_webservice::httprequest {

/// Product, platform, system version and what the host's policy adds.
Welm::CStringT GetHttpUserAgent();

}  // namespace NV_webservice::httprequest
