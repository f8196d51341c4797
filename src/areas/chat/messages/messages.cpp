/*
 * Hands the row spans of ten topics to FindRow, which searches them for the id of a request.
 */
#include "areas/chat/messages/messages.h"

namespace NV_webservice {

const ChatRow* FindMessageRow(int32_t id) {
  return FindRow(
      {g_historyRequests, g_pinRequests, g_threadRequests, g_commentRequests, g_reactionRequests,
       g_channelRequests, g_memberRequests, g_personalRequests, g_cardRequests, g_keyRequests},
      id);
}

}  // namespace NV_webservice
