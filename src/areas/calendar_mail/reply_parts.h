// What the replies of all providers have in common.
#pragma once

#include "core/reply.h"

/// Without blanks around it.
std::string_view TrimmedBody(const Reply& reply);

/// Hosts decide which statuses are good, but not whether the whole reply has come.
bool HasArrived(const Reply& reply);

/// For how many seconds the server wants to be left alone; 0 when it hasn't said so with a refusal.
int32_t RetryAfter(const Reply& reply);
