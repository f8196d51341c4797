// The comments of a thread, and the threads that the user follows.
#include "areas/chat/conversation.h"
#include "areas/chat/reaction_key.h"

namespace NV_webservice {

/// No more than the counts of many threads.
Json::Value WriteCounts(const QueryCommentsRequest& r) {
  Json::Value body;
  // The bound is taken once, before the loop, so that the counts of all threads end at the same
  // moment.
  const Text untilNow = UpTo(NowInMs());
  for (const int64_t thread : r.threadList) {
    Json::Value session = SessionOf(r.conversationJid);
    // Each thread gets a session of its own, all under the same conversation. For threads 5 and 9
    // the body has two sessions, while the two flags after the loop stand once for the whole
    // request.
    session["thread"] = thread;
    session["main_msg"] = false;
    session["need_total"] = true;
    session["timeframe"] = untilNow;
    if (r.lastVisibleTime) session["lastVisibleTime"] = r.lastVisibleTime;
    body["sessions"].append(std::move(session));
  }
  body["noNeedEmoji"] = true;
  body["noNeedLatestComments"] = true;
  return body;
}

/// Null for an unknown direction.
Json::Value WriteThread(const QueryCommentsRequest& r) {
  // Forward reads from anchorTime on and asks for ascending order. Backward reads up to anchorTime
  // and names no order. Any other direction has no window that could be written, so it ends before
  // a session is built.
  const bool isForward = r.direction == ThreadFetchDirection::kForward;
  if (!isForward && r.direction != ThreadFetchDirection::kBackward) return {};
  Json::Value session = SessionOf(r.conversationJid);
  session["timeframe"] = isForward ? Since(r.anchorTime) : UpTo(r.anchorTime);
  if (isForward) session["sort"] = "asc";
  session["limit"] = r.limit;
  session["thread"] = r.thread;
  if (r.withMainMessage) session["main_msg"] = true;
  if (r.needTotal) session["need_total"] = true;
  if (r.lastVisibleTime) session["lastVisibleTime"] = r.lastVisibleTime;
  return session;
}

Text Write(const QueryCommentsRequest& r) {
  // A threadList that isn't empty turns the request into one for counts, and the other fields for
  // a single thread are ignored. Read tests the same list to tell which kind of reply it holds, so
  // the list must not change between the two calls.
  if (!r.threadList.empty()) return ToBody(WriteCounts(r));
  Json::Value body;
  Json::Value& sessions = body["sessions"];
  Json::Value thread = WriteThread(r);
  // Appending is what turns sessions into an array. For an unknown direction it stays null, since
  // a null element must not be sent as if it were a session.
  if (!thread.isNull()) sessions.append(std::move(thread));
  if (!r.needReactions) body["noNeedEmoji"] = true;
  return ToBody(body);
}

void ReadJson(const Json::Value& json, XmsComment& r) {
  const Json::Value& reactions = Member(json, "emoji");
  Take(json, {{"msg", r.message}});
  Take(reactions, {{"last_emoji_t", r.lastReactionTime}});
  ForEachReaction(Member(reactions, "list"),
                  [&](const Reaction& reaction, const Json::Value& value, const std::string& key) {
                    // The map is keyed by the name, so a reaction without one has no place in it.
                    if (reaction.name.empty()) return;
                    // The summary is emptied before it is filled. If two keys lead to the same
                    // name, the later one replaces the earlier instead of mixing with it. The key
                    // is stored as well, because the map keeps just the name.
                    XmsCommentEmojiSummary& summary = r.reactions[reaction.name] = {};
                    summary.key = key;
                    ReadSummary(reaction, value, summary);
                  });
}

void ReadCounts(QueryCommentsRequest& r, const Json::Value& data) {
  for (const Json::Value& thread : data) {
    // The entry needs all three members, though "thread" is only tested and the count is stored
    // under "thread_id". A missing "last_comment_t" doesn't disqualify it. When an id comes twice,
    // the later count wins.
    const bool isWhole = !Member(thread, "thread").isNull() && !Member(thread, "total").isNull() &&
                         !Member(thread, "thread_id").isNull();
    if (!isWhole) continue;
    Text id;
    XmsThreadCommentCount count;
    Take(thread,
         {{"thread_id", id}, {"total", count.total}, {"last_comment_t", count.lastCommentTime}});
    r.commentCounts[id] = count;
  }
}

void Read(QueryCommentsRequest& r, const ChatReply& reply) {
  const Json::Value& data = ListOf(Member(reply.json, "data"));
  if (!r.threadList.empty()) return ReadCounts(r, data);
  // One thread was asked for, so exactly one entry is expected. With none or several, the request
  // keeps what it had.
  if (data.size() != 1) return;
  Text conversation;
  Take(data[0], {{"session", conversation}});
  // The session is read in a step of its own, so that an entry without one is turned away before
  // any field of the request is touched.
  if (conversation.empty()) return;
  Take(data[0], {{"message", r.mainMessage},
                 {"total", r.total},
                 {"last_comment_t", r.lastCommentTime},
                 {"thread", r.replyThread},
                 {"isFollowed", r.followState},
                 {"comments", r.comments}});
}

std::optional<Text> Write(const QueryFollowThreadRequest& r) {
  // No conversations means no body at all, which the optional tells apart from an empty text.
  if (r.conversations.empty()) return {};
  Json::Value body;
  for (const Text& id : r.conversations) {
    Json::Value& session = body["sessions"].append({});
    session["session"] = id;
    session["limit"] = r.limit;
    session["timeframe"] = UpTo(NowInMs());
  }
  return ToBody(body);
}

void ReadJson(const Json::Value& json, XmsFollowedMessage& r) {
  Take(json, {{"msg_id", r.messageId}, {"timestamp", r.timestamp}});
}

void Read(QueryFollowThreadRequest& r, const ChatReply& reply) {
  for (const Json::Value& session : ListOf(Member(reply.json, "data"))) {
    Text id;
    Take(session, {{"session", id}});
    const Json::Value& follows = Member(session, "follows");
    // An empty list of follows still counts when the conversation is named: r.messages[id] then
    // makes an entry that says nothing is followed there. Only an entry with neither a name nor
    // follows is passed over, as it would leave a meaningless entry under the empty id.
    const bool isListed = follows.isArray() && !(id.empty() && follows.empty());
    if (isListed) Take(session, {{"follows", r.messages[id]}});
  }
}

constexpr ChatRow kCommentRows[] = {
    Row<QueryCommentsRequest>("/xms/thread/fetch",
                              kZipped | kQuiet | kInMeetings | kWaitsForSession),
    Row<QueryFollowThreadRequest>("/xms/thread/list", kWaitsForSession),
};
const std::span<const ChatRow> g_commentRequests = kCommentRows;

}  // namespace NV_webservice
