// Searches for people and rooms, which tell the server who searches.
#pragma once

#include "core/hub_core.h"
#include "platform/json.h"
#include "requests/draft.h"

inline Draft ToContactSearch(HubCore& core, std::string_view path,
                             const Welm::CStringT& productName) {
  Json::Value origin;
  if (!productName.empty()) origin["clientProductName"] = productName;
  origin["clientOsName"] = "mac";
  Draft draft = Post(core.context, core.GetAccountServerURL(), path);
  draft.Param("clientTrackingParams", Welm::CStringT(Welm::WriteJson(origin)));
  return draft;
}
