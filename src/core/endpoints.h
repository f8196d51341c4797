// The most important server domains as the client keeps them from one start to the next:
// "host;N/A;…;" in a fixed order.
#pragma once

#include "records/server_domains.h"

Welm::CStringT WriteEndpoints(const ServerDomainInfo& info);

/// False for a text that is too short to be such a list.
bool ReadEndpoints(const Welm::CStringT& text, ServerDomainInfo& info);
