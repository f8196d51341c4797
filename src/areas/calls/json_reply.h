// Replies that are a JSON object.
#pragma once

#include "callbackable_entity.h"
#include "core/reply.h"

/// Null when the reply is none: then the call has failed with code 5.
inline const Json::Value* ReadJsonObject(Reply& reply, NV_webservice::CallbackableEntity& record) {
  constexpr int32_t kUnreadable = 5;
  const Json::Value* const json = reply.Json();
  if (json && json->isObject()) return json;
  record.m_success = 0;
  record.m_resultCode = kUnreadable;
  return nullptr;
}
