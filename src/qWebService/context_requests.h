// Requests that the hub itself writes.
#pragma once

#include "requests/draft.h"
#include "url_request_params.h"

/// Exactly what the host asked for, without a word about who asks.
RequestPtr CreateQBUrlRequest(const UrlRequestParams_s& params);
