// The list of server domains in its two other forms: as servers send it, and as the client keeps it
// from one start to the next.
#pragma once

#include "server_domain_info.h"

/// "host;N/A;…;": the most important domains in a fixed order.
Welm::CStringT WriteEndpoints(const ServerDomainInfo& info);

/// False for a text that is too short to be such a list.
bool ReadEndpoints(const Welm::CStringT& text, ServerDomainInfo& info);
