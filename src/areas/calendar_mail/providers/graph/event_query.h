// The product's properties, in requests to Microsoft Graph.
#pragma once

#include "requests/draft.h"

/// Asks for all of an event, with the product's properties.
Draft& AddEventQuery(Draft& draft, bool withAttachments = false);
/// The same for an address inside a body, with its "?".
const Welm::CStringT& EventQuery();
