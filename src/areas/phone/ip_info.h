#pragma once

#include "platform/text.h"

/// The address and the server's time, encrypted under that key (Base64); the result is Base64, too.
/// Empty without an address or a key.
Welm::CStringT EncryptIPInfo(const Welm::CStringT& realIp, const Welm::CStringT& key);
