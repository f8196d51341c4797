// How profiles are asked for, by calls of several areas.
#pragma once

#include "core/hub_core.h"
#include "requests/draft.h"

/// Without keys and values it is the whole profile that is wanted.
struct ProfileQuestion {
  std::vector<Welm::CStringT> optionKeys;
  std::vector<Welm::CStringT> userIds;
  std::map<Welm::CStringT, Welm::CStringT> keyValues;
  Welm::CStringT localAddress;  // of this device; empty: the server needn't know it
};

/// Of the signed-in user, or of those whom the question names.
Draft AskForProfile(HubCore& hub, const ProfileQuestion& question,
                    int32_t type = NV_webservice::httprequest::kTypedRequest);

/// Of the owner of a chat address. `path` says how much of it.
RequestPtr CreateProfileByJidRequest(HubCore& hub, const Welm::CStringT& jid, const char* path);
