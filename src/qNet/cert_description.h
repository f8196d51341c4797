// What the engine writes about a refused certificate: "key:value;" for each property.
#pragma once

#include "cert_item.h"

/// Without a fingerprint nothing is read, since there is nothing that could be accepted.
CertItem ReadCertDescription(const Welm::CStringT& description);
