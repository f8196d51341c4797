// The keys that servers give a signed-in client for their services.
#pragma once

#include "core/hub_core.h"
#include "session_token_set.h"

struct AccessKeys : SessionTokenSet_s {
  Welm::CSensitiveStringT dsQak;
};

/// Tells everybody who waits for keys. Without success or a profile there are none, and nobody is
/// told.
AccessKeys ReadAccessKeysFromResponse(HubCore& hub,
                                      const com::norvane::webapp::proto::Response& reply);

/// A key that is empty leaves the old one alone. The end of the session is the caller's matter.
void StoreAccessKeys(QuroSessionMgr& session, const AccessKeys& keys);
