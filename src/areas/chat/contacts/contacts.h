// The requests of the contact service, by topic. The rows of a topic stand in the source of its
// name.
#pragma once

#include "areas/chat/chat_call.h"

namespace NV_webservice {

extern const std::span<const ChatRow> g_buddyGroupRequests;
extern const std::span<const ChatRow> g_profileRequests;
extern const std::span<const ChatRow> g_vipGroupRequests;
extern const std::span<const ChatRow> g_lookupRequests;

}  // namespace NV_webservice
