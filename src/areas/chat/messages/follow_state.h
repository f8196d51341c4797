/*
 * Turns a JSON boolean into a FollowState and leaves the state alone otherwise.
 */
#pragma once

#include <json/value.h>

#include "chat/chat_requests.h"

namespace NV_webservice {

inline void ReadJson(const Json::Value& json, FollowState& state) {
  if (json.isBool()) state = json.asBool() ? FollowState::kFollowed : FollowState::kNotFollowed;
}

}  // namespace NV_webservice
