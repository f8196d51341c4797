// The typed requests that belong to no service, by topic. The rows of a topic stand in the source
// of its name, and its records in the header that hosts include.
#pragma once

#include <span>

#include "core/typed_requests.h"

extern const std::span<const TypedRow> g_joinRequests;
extern const std::span<const TypedRow> g_meetingRequests;

void AddCatalogue(TypedRequests& requests);
