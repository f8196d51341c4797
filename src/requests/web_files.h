// Files on the web, by the addresses that callers have been given.
#pragma once

#include "requests/draft.h"

/// An address without a server belongs to the product's own.
Draft GetWebFile(CNVWebServiceContext& context, const Welm::CStringT& url, int32_t type);
