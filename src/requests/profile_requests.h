// How profiles are asked for, by calls of several areas.
#pragma once

#include "core/hub_core.h"

/// Of the owner of a chat address. `path` says how much of it.
RequestPtr CreateProfileByJidRequest(HubCore& hub, const Welm::CStringT& jid, const char* path);
