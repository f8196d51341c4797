// Asking which version of the client is current, in whichever way a caller asks.
#pragma once

#include "calls/release_notes.h"
#include "core/hub_core.h"
#include "requests/draft.h"

/// What the device's update policy says. `manual`: the user has asked himself.
void AddUpdatePolicy(HubCore& hub, Draft& draft, bool manual);

/// False for a reply that tells no version; what else it brings is read all the same.
bool ReadReleaseNotes(HubCore& hub, const com::norvane::webapp::proto::Response& reply,
                      ReleaseNotes& notes);
