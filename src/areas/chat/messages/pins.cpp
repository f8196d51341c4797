// Messages that are pinned in a conversation.
#include "areas/chat/conversation.h"
#include "chat/chat_requests.h"

namespace NV_webservice {

void ReadJson(const Json::Value& json, XmsPinnedMessage& r) {
  Take(json, {{"sessionId", r.conversationId},
              {"timestamp", r.messageTime},
              {"msg_id", r.messageId},
              {"thread", r.thread},
              {"thread_t", r.threadTime},
              {"type", r.type},
              {"pinner", r.pinner},
              {"pin_t", r.pinTime},
              {"msg", r.message}});
}

void ReadJson(const Json::Value& json, XmsTopPinnedMessage& r) {
  // The cast picks the overload for the base type, which reads the common fields. Without it the
  // call would choose this function again and never end.
  ReadJson(json, static_cast<XmsPinnedMessage&>(r));
  Take(json, {{"version", r.version}});
}

std::optional<Text> Write(const QueryTopPinMessagesRequest& r) {
  constexpr size_t kMost = 10;
  // Between 1 and 10 conversations are accepted. With none or with 11 there is no body; the list
  // is never cut down to fit.
  if (r.conversations.empty() || r.conversations.size() > kMost) return {};
  Json::Value body;
  // The body is itself the array, with one object for each conversation.
  for (const Text& id : r.conversations) body.append({})["sessionId"] = id;
  return ToBody(body);
}

void Read(QueryTopPinMessagesRequest& r, const ChatReply& reply) {
  Take(reply.json, {{"result", r.result}, {"data", r.pins}});
}

std::optional<Text> Write(const QueryHistoryPinMessagesRequest& r) {
  constexpr int32_t kMost = 100;
  // A limit of 100 passes and 101 gives no body. Only the upper bound is tested here.
  if (r.conversationId.empty() || r.limit > kMost) return {};
  // A windowEnd of zero means an open end: the window then starts at windowStart and has no upper
  // bound. Otherwise both ends are written.
  return ToBody(Welm::ObjectOf(
      {{"sessionId", r.conversationId},
       {"limit", r.limit},
       {"scanForward", false},
       {"timeframe", r.windowEnd ? Between(r.windowStart, r.windowEnd) : Since(r.windowStart)}}));
}

void Read(QueryHistoryPinMessagesRequest& r, const ChatReply& reply) {
  Take(reply.json, {{"result", r.result}, {"data", r.pins}, {"haveMore", r.haveMore}});
}

constexpr ChatRow kPinRows[] = {
    Row<QueryTopPinMessagesRequest>("/xms/pin/top", kQuiet | kWaitsForSession),
    Row<QueryHistoryPinMessagesRequest>("/xms/pin/list", kQuiet | kWaitsForSession),
};
const std::span<const ChatRow> g_pinRequests = kPinRows;

}  // namespace NV_webservice
