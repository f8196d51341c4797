// Requests that the hub itself writes.
#pragma once

#include "requests/draft.h"
#include "url_request_params.h"

/// Telemetry events on their way to the collector of that channel (3 or 4). Null when it has none.
RequestPtr CreateTelemetryUploadRequest(CNVWebServiceContext& context, int32_t channel,
                                        const Welm::CStringT& events, int32_t typedId);

/// Exactly what the host asked for, without a word about who asks.
RequestPtr CreateQBUrlRequest(const UrlRequestParams_s& params);
