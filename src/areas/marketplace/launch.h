#pragma once

#include "areas/marketplace/client.h"

/// How a chat is called in which an app was opened; empty for any other place.
Welm::CStringT ChatTypeOf(int32_t contextKind);

RequestPtr LaunchApp(CMarketplace& client, MarketplaceQappLaunch& r);
