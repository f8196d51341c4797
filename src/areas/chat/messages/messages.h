// The requests of the services of messages and keys, by topic. The rows of a topic stand in the
// source of its name.
#pragma once

#include "areas/chat/chat_call.h"

namespace NV_webservice {

extern const std::span<const ChatRow> g_historyRequests;
extern const std::span<const ChatRow> g_pinRequests;
extern const std::span<const ChatRow> g_threadRequests;
extern const std::span<const ChatRow> g_commentRequests;
extern const std::span<const ChatRow> g_reactionRequests;
extern const std::span<const ChatRow> g_channelRequests;
extern const std::span<const ChatRow> g_memberRequests;
extern const std::span<const ChatRow> g_personalRequests;
extern const std::span<const ChatRow> g_cardRequests;
extern const std::span<const ChatRow> g_keyRequests;

/// The row of that id, or null.
const ChatRow* FindMessageRow(int32_t id);

}  // namespace NV_webservice
