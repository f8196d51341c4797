// Requests around calendars and mail that go to the product's own servers, and those that the host
// words itself.
#pragma once

#include <span>

#include "core/typed_requests.h"

extern const std::span<const TypedRow> g_ownRequests, g_genericRequests;
