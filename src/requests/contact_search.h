// What all searches for contacts have in common.
#pragma once

#include "core/context.h"

/// Servers may allow keys of other lengths than the usual ones, within limits. An empty key is
/// none.
bool IsTooShortOrLong(const CNVWebServiceContext& context, const Welm::CStringT& key);
