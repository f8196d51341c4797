// Host and port as one text.
#pragma once

#include <cstdint>

#include "platform/text.h"

/// "10.0.0.1:3128", and "[::1]:8080" for an IPv6 address.
Welm::CStringT FormatHostPort(const Welm::CStringT& host, uint16_t port);
