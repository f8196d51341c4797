// Messages as they were sent: by time, by id, and those that the user has marked.
#include "areas/chat/conversation.h"
#include "chat/chat_requests.h"
#include "platform/numbers.h"

namespace NV_webservice {

// Each session is an object with a single member, whose name is the conversation's id and whose
// value is the window. Ascending order is written as "asc", the other by leaving "sort" out. Every
// call appends a new element, so one conversation may stand in the list more than once.
void AppendWindow(const Text& jid, const Text& stretch, bool isAscending, Json::Value& sessions) {
  Json::Value window;
  window["timeframe"] = stretch;
  if (isAscending) window["sort"] = "asc";
  if (IsGroup(jid)) window["type"] = "groupchat";
  sessions.append({})[ConversationId(jid)] = std::move(window);
}

void AppendWindows(const QueryMessagesRequest& r, const MessageQueryItem& item,
                   Json::Value& sessions) {
  const Text& jid = item.conversationJid;
  const int64_t anchor = item.anchorTime;
  switch (item.mode) {
    // Two windows meet at the anchor without sharing a millisecond. For an anchor of 1000 the
    // first goes up to 1000 and the second starts at 1001 in ascending order, so the message at
    // the anchor isn't asked for twice.
    case MessageFetchMode::kAround:
      AppendWindow(jid, UpTo(anchor), false, sessions);
      AppendWindow(jid, Since(anchor + 1), true, sessions);
      break;
    case MessageFetchMode::kForward:
      AppendWindow(jid, Since(anchor), true, sessions);
      break;
    case MessageFetchMode::kWindow: {
      // An exact item has the anchor at both ends and so covers one instant. Otherwise the window
      // runs from secondTime to the anchor, which makes secondTime the earlier end.
      AppendWindow(jid, Between(item.isExact ? anchor : item.secondTime, anchor), false, sessions);
      // The window lies one level down, as the only member of the element just appended, so
      // begin() finds it without the conversation's id. This must follow AppendWindow directly,
      // because it takes the last element.
      Json::Value& window = *sessions[sessions.size() - 1].begin();
      // Both marks are sent as the text "true", not as a JSON boolean, and are left out when not
      // set.
      if (r.visibleFilter) window["visible_filter"] = "true";
      if (item.isMyNote) window["mynote"] = "true";
      break;
    }
  }
}

Text Write(const QueryMessagesRequest& r) {
  // A limit of zero or a lack of entries gives an empty text instead of a body.
  if (!r.limit || r.entries.empty()) return {};
  Json::Value body;
  body["limit"] = r.limit;
  body["lastVisibleTime"] = r.lastVisibleTime;
  Json::Value& sessions = body["sessions"];
  for (const MessageQueryItem& item : r.entries) AppendWindows(r, item, sessions);
  return ToBody(body);
}

void Read(QueryMessagesRequest& r, const ChatReply& reply) {
  for (const Json::Value& session : ListOf(Member(reply.json, "data"))) {
    Text id;
    Take(session, {{"session", id}});
    if (id.empty()) continue;
    // The type is tested before r.unreadCounts[id] is named, because indexing makes the entry.
    // Without the test, a session that tells no count would look like one with nothing unread.
    if (Member(session, "unreadCount").isUInt()) {
      Take(session, {{"unreadCount", r.unreadCounts[id]}});
    }
    // Here too the test comes before the index. An empty array does make an entry, so an answer
    // without messages differs from no answer.
    if (Member(session, "messages").isArray()) Take(session, {{"messages", r.messages[id]}});
  }
}

Text Write(const QueryMarkMessageRequest&) {
  return R"({"sessions":["all"]})";
}

void ReadJson(const Json::Value& json, XmsMarkedMessage& r) {
  constexpr int64_t kReserved = 1;
  Text time;
  Take(json, {{"t", time}, {"thread", r.thread}, {"thread_t", r.threadTime}});
  // The time of the message is read as text and turned into a number in a second step, whereas the
  // thread's time goes straight into its field.
  Welm::ReadNumber(time, r.messageTime);
  const Json::Value& mask = Member(json, "mask");
  // The lowest bit is cleared: a mask of 7 is stored as 6, and a mask of 1 as 0. A missing mask
  // leaves the field as it was, while one that isn't an integer sets it to 0.
  if (!mask.isNull()) r.mask = mask.isInt64() ? mask.asInt64() & ~kReserved : 0;
}

void Read(QueryMarkMessageRequest& r, const ChatReply& reply) {
  for (const Json::Value& sessions : ListOf(Member(reply.json, "data"))) {
    // getMemberNames may only be called on an object or null, so anything else in the list is
    // skipped first.
    if (!sessions.isObject()) continue;
    for (const std::string& conversation : sessions.getMemberNames()) {
      if (conversation.empty()) continue;
      std::vector<XmsMarkedMessage> messages;
      Take(sessions, {{conversation.c_str(), messages}});
      // A marked message doesn't name its conversation in its own JSON; the name of the member
      // that holds the list supplies it.
      for (XmsMarkedMessage& message : messages) message.conversation = conversation;
      // The list is replaced, not extended, so when a conversation turns up in two elements the
      // later one stands.
      r.markedMessages[conversation] = std::move(messages);
    }
  }
}

Text Write(const QueryMessageBasicRequest& r) {
  if (!r.limit || r.entries.empty()) return {};
  Json::Value body;
  for (const MessageBasicQueryItem& item : r.entries) {
    Json::Value session = SessionOf(item.conversationJid);
    // Both ends are the time of the message, so the window covers that single instant. The limit
    // goes into each session here, while QueryMessagesRequest states it once for the whole body.
    session["timeframe"] = Between(item.messageTime, item.messageTime);
    session["limit"] = r.limit;
    body["sessions"].append(std::move(session));
  }
  return ToBody(body);
}

void ReadJson(const Json::Value& json, XmsMessageBasic& r) {
  Take(json, {{"message", r.message},
              {"comment_total", r.commentTotal},
              {"last_comment_t", r.lastCommentTime}});
}

void Read(QueryMessageBasicRequest& r, const ChatReply& reply) {
  for (const Json::Value& session : ListOf(Member(reply.json, "data"))) {
    Text id;
    Take(session, {{"session", id}});
    Take(session, {{"messages", r.messages[id]}});
  }
}

Text Write(const FecthHistoryMsgByIDRequest& r) {
  Json::Value body;
  // Setting the array type at once makes an empty list go out as [] instead of null. The same is
  // done for the ids of each session below.
  Json::Value& sessions = body["sessions"] = Json::arrayValue;
  for (const HistoryMsgQuerySession& query : r.queries) {
    Json::Value& session = sessions.append({});
    session["session"] = query.conversationId;
    // The type is written for both kinds of conversation, unlike in AppendWindow, which names it
    // for groups alone.
    session["type"] = query.isGroup ? "groupchat" : "chat";
    Json::Value& ids = session["msgids"] = Json::arrayValue;
    for (const HistoryMsgQueryItem& item : query.messages) {
      Json::Value& id = ids.append({});
      id["id"] = item.messageId;
      id["sendtime"] = item.sendTime;
    }
  }
  return ToBody(body);
}

/// Messages that lack something are left out.
void ReadJson(const Json::Value& json, XmsHistorySession& r) {
  Take(json, {{"session", r.conversationId}});
  for (const Json::Value& message : ListOf(Member(json, "messages"))) {
    const Json::Value &id = Member(message, "msgid"), &time = Member(message, "t"),
                      &commentTime = Member(message, "last_comment_t"),
                      &stanza = Member(message, "stanza");
    // All four must be strings, the two times as well: a time that comes as a JSON number drops
    // the message. The element is added after this test, so r.messages never gets a half-filled
    // one from here.
    const bool isWhole =
        id.isString() && time.isString() && commentTime.isString() && stanza.isString();
    if (!isWhole) continue;
    XmsHistoryMessage& read = r.messages.emplace_back();
    read.messageId = id.asString();
    read.stanza = stanza.asString();
    Welm::ReadNumber(time.asString(), read.time);
    Welm::ReadNumber(commentTime.asString(), read.lastCommentTime);
  }
}

void Read(FecthHistoryMsgByIDRequest& r, const ChatReply& reply) {
  Take(reply.json, {{"data", r.sessions}});
}

constexpr ChatRow kHistoryRows[] = {
    Row<QueryMessagesRequest>("/history/fetch", kQuiet),
    Row<QueryMarkMessageRequest>("/xms/marked-message", kQuiet),
    Row<QueryMessageBasicRequest>("/history/fetchwithcmtnum", kZipped | kWaitsForSession),
    Row<FecthHistoryMsgByIDRequest>("/history/fetchbymsgid"),
};
const std::span<const ChatRow> g_historyRequests = kHistoryRows;

}  // namespace NV_webservice
