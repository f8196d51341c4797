// A connection may have died without a sign: the network is another one, the machine has slept, or
// a firewall has forgotten what a proxy still confirms. Later requests then take a new one. Those
// that are under way stay where they are, since they may well be answered.
#pragma once

#include <cstdint>

#include "platform/time.h"

namespace NV_webservice::httprequest {

/// Later requests use none of the present connections, and no address that is known by now.
void DoubtConnections();
/// Because a request that has been waiting since then gets no answer.
void DoubtConnections(Welm::TimeDelta waitsSince);

/// Requests share a connection only when this was the same for both.
int64_t ConnectionKey();
/// How old an address may be, in seconds.
long LongestAddressAge();

}  // namespace NV_webservice::httprequest
