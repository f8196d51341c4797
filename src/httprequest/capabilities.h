// What this client can do, by the numbers that client and servers have agreed on.
#pragma once

#include <cstdint>
#include <vector>

/// For qNetUtils_InitDefaultClientCap. Any thread.
const std::vector<uint32_t>& DefaultClientCapabilities();
