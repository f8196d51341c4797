// How conversations and times are named to the service of chat messages, and what it says of the
// user in a thread.
#pragma once

#include "areas/chat/chat_call.h"
#include "chat/chat_requests.h"

namespace NV_webservice {

/// Of the address "id@domain".
Text ConversationId(const Text& jid);
bool IsGroup(const Text& jid);

/// What begins the description of most windows into a conversation. Only a group names its type.
Json::Value SessionOf(const Text& jid);

// Stretches of time.

Text Since(int64_t time);
Text UpTo(int64_t time);
Text Between(int64_t begin, int64_t end);
/// By the server's clock, in milliseconds.
int64_t NowInMs();

void ReadJson(const Json::Value& json, FollowState& state);

}  // namespace NV_webservice
