// The client's capabilities, which every request tells the servers: a hexadecimal number in which
// bit n - 1 stands for capability n.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/text.h"

/// The numbers above 64, from the list that `provider` returns.
void qNetUtils_InitDefaultClientCap(const std::vector<uint32_t>& (*provider)());
/// The numbers 1 to 64, as a mask.
void qNetUtils_InitClientCapCurrent(uint64_t mask);
void qNetUtils_UnitDefaultClientCap();

void qNetUtils_AddCapToClientCapMap(uint32_t capability);
void qNetUtils_RemoveCapFromClientCapMap(uint32_t capability);

Welm::CStringT qNetUtils_GetDefaultClientCap(int unused = 0);
/// The same text without one of its numbers.
Welm::CStringT WithoutCapability(Welm::CStringT capabilities, uint32_t number);
