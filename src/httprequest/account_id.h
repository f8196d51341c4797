// Who is signed in.
#pragma once

#include "platform/text.h"

namespace NV_webservice::httprequest {

/// Empty when nobody is, or when the host doesn't say.
Welm::CStringT GetCurrentAccountId();

}  // namespace NV_webservice::httprequest
