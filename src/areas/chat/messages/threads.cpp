// Messages with what hangs on them: comments, reactions, and whether the user follows.
#include <algorithm>

#include "areas/chat/conversation.h"
#include "areas/chat/reaction_key.h"
#include "platform/log.h"

namespace NV_webservice {

void AddAnchor(const ThreadQueryItem& item, Json::Value& session) {
  const bool isForward = item.direction == ThreadFetchDirection::kForward;
  session["timeframe"] = isForward ? Since(item.anchorTime) : UpTo(item.anchorTime);
  if (item.isMyNote) session["mynote"] = true;
}

void AddAnchor(const ThreadJumpItem& item, Json::Value& session) {
  session["timestamp"] = item.messageTime;
  session["msgid"] = item.messageId;
}

template <class Request>
Json::Value WriteThreads(const Request& r) {
  Json::Value body;
  Json::Value& sessions = body["sessions"];
  for (const auto& item : r.entries) {
    const bool isForward = item.direction == ThreadFetchDirection::kForward;
    if (!isForward && item.direction != ThreadFetchDirection::kBackward) continue;
    Json::Value session = SessionOf(item.conversationJid);
    if (isForward) session["sort"] = "asc";
    if (r.visibleFilter) session["visible_filter"] = "true";
    session["limit"] = r.limit;
    session["lastVisibleTime"] = r.lastVisibleTime;
    AddAnchor(item, session);
    sessions.append(std::move(session));
  }
  body["needEmojiList"] = r.needReactionList;
  if (r.sortByTimestamp) body["sortByTimestamp"] = true;
  for (const int32_t type : r.messageTypes) body["needMsgTypes"].append(type);
  return body;
}

void ReadJson(const Json::Value& json, XmsThreadMessage& r) {
  Take(json, {{"message", r.message},
              {"comments", r.comments},
              {"isFollowed", r.followState},
              {"comment_total", r.commentTotal},
              {"last_comment_t", r.lastCommentTime}});
  const Json::Value& reactions = Member(json, "emoji");
  Take(reactions, {{"last_emoji_t", r.lastReactionTime}});
  ForEachReaction(Member(reactions, "list"),
                  [&](const Reaction& reaction, const Json::Value& value, const std::string&) {
                    if (!reaction.name.empty())
                      ReadSummary(reaction, value, r.reactions[reaction.name] = {});
                  });
}

/// Returns how many messages have no text.
template <class Request>
size_t ReadThreads(Request& r, const Json::Value& data) {
  size_t emptyCount = 0;
  for (const Json::Value& session : ListOf(data)) {
    Text id;
    std::vector<XmsThreadMessage> messages;
    Take(session, {{"session", id}, {"messages", messages}});
    if (messages.empty()) continue;
    emptyCount += std::ranges::count(messages, Text(), &XmsThreadMessage::message);
    std::ranges::move(messages, std::back_inserter(r.messages[id]));
  }
  return emptyCount;
}

Text Write(const QueryThreadsRequest& r) {
  if (!r.limit || r.entries.empty()) return {};
  Json::Value body = WriteThreads(r);
  if (r.needLatestComments) body["needLatestComments"] = true;
  return ToBody(body);
}

void Read(QueryThreadsRequest& r, const ChatReply& reply) {
  constexpr int32_t kNothingThere = 6;
  const Json::Value& data = Member(reply.json, "data");
  Take(reply.json, {{"fetchEmojiTimeout", r.reactionTimeout}});
  if (data.isArray() && data.empty()) r.xmsResult = kNothingThere;
  ReadThreads(r, data);
}

Text Write(const QueryThreadJumpRequest& r) {
  return r.limit && !r.entries.empty() ? ToBody(WriteThreads(r)) : Text();
}

void Read(QueryThreadJumpRequest& r, const ChatReply& reply) {
  for (size_t left = ReadThreads(r, Member(reply.json, "data")); left > 0; --left) {
    Welm::Log(Welm::LogLevel::Info, "[XMSWorker_QueryThreadJump::DoParseResponse] req id ",
              r.m_requestId, " empty message field ");
  }
}

constexpr uint32_t kTraits = kZipped | kQuiet | kInMeetings | kWaitsForSession;
constexpr ChatRow kThreadRows[] = {
    Row<QueryThreadsRequest>("/history/fetch2", kTraits),
    Row<QueryThreadJumpRequest>("/history/jump_fetch", kTraits),
};
const std::span<const ChatRow> g_threadRequests = kThreadRows;

}  // namespace NV_webservice
