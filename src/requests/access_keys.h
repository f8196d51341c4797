// The keys that servers give a signed-in client for their services.
#pragma once

#include "core/hub_core.h"
#include "session_token_set.h"

struct AccessKeys : SessionTokenSet_s {
  Welm::CSensitiveStringT dsQak;
};

/// Tells everybody who waits for keys, and stores them; one that is empty leaves the old one alone.
/// Without success or a profile there are none, and nobody is told, nor when they are those of a
/// former user. The end of the session is the caller's matter.
AccessKeys TakeAccessKeys(HubCore& hub, const NV_webservice::httprequest::CHttpRequest& request,
                          const com::norvane::webapp::proto::Response& reply);
