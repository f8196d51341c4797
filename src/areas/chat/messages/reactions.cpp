// Reactions to messages: adding one, who reacted, and how many did.
#include "areas/chat/conversation.h"
#include "areas/chat/reaction_key.h"

namespace NV_webservice {

// The part that names a message, shared by all three requests here. The kind of conversation is
// passed in, because CommentEmojiRequest carries it while the other two derive it from the jid.
// What is sent is the conversation's id, not the jid.
Json::Value WriteMessage(const Text& conversationJid, bool isGroup, int64_t time, const Text& id) {
  Json::Value message;
  message["session"] = ConversationId(conversationJid);
  message["type"] = isGroup ? "groupchat" : "chat";
  message["msg_timestamp"] = time;
  message["msg_id"] = id;
  return message;
}

std::optional<Text> Write(const CommentEmojiRequest& r) {
  // Without a reaction there is nothing to set, so no body is made.
  if (r.reaction.empty()) return {};
  Json::Value body = WriteMessage(r.conversationJid, r.isGroup, r.messageTime, r.messageId);
  body["emoji"] = ReactionKey(r.reaction);
  body["action"] = r.action;
  if (!r.cid.empty()) body["cid"] = r.cid;
  return ToBody(body);
}

std::optional<Text> Write(const QueryThreadEmojiRequest& r) {
  Json::Value body;
  Json::Value& sessions = body["sessions"];
  for (const ThreadEmojiQueryItem& item : r.entries) {
    // One custom reaction without its first part cancels the whole request, including the entries
    // already written, as its key could not be built.
    if (item.isCustom && item.customFirstPart.empty()) return {};
    const Text& jid = item.conversationJid;
    Json::Value message = WriteMessage(jid, IsGroup(jid), item.messageTime, item.messageId);
    // A custom reaction gets its key from its two parts, any other from its name.
    message["emoji"] = item.isCustom ? ReactionKey(item.customFirstPart, item.customSecondPart)
                                     : ReactionKey(item.reaction);
    // The cursor goes along only with a positive limit. Without one, neither is sent and the entry
    // asks for no paging.
    if (item.pageLimit > 0) {
      message["limit"] = item.pageLimit;
      message["lastValue"] = item.pageCursor;
    }
    sessions.append(std::move(message));
  }
  return ToBody(body);
}

void ReadReactors(const Reaction& reaction, const Json::Value& users,
                  std::map<Text, XmsEmojiReactor>& reactors) {
  for (const Json::Value& user : users) {
    Text jid;
    XmsEmojiReactor reactor;
    Take(user, {{"jid", jid},
                {"actionTime", reactor.actionTime},
                {"displayName", reactor.displayName},
                {"userType", reactor.userType}});
    // The parts of a custom reaction belong to the key above the list, not to the single user, so
    // they are copied into each reactor.
    reactor.customFirstPart = reaction.customFirstPart;
    reactor.customSecondPart = reaction.customSecondPart;
    // The jid becomes the key of the map and isn't stored in the reactor. If a user is listed
    // twice, the later entry replaces the earlier.
    reactors[jid] = std::move(reactor);
  }
}

void ReadJson(const Json::Value& json, XmsThreadEmojiResult& r) {
  Take(json, {{"session", r.conversationId},
              {"msg_timestamp", r.messageTime},
              {"msg_id", r.messageId},
              {"limit", r.limit},
              {"haveMore", r.haveMore},
              {"lastValue", r.cursor},
              {"count", r.count}});
  ForEachReaction(Member(json, "emojis"),
                  [&](const Reaction& reaction, const Json::Value& users, const std::string&) {
                    // This is tested before the map is indexed, so a malformed list leaves no
                    // entry for its reaction.
                    if (!users.isArray()) return;
                    // The record is made anew with its name and no users. If two keys lead to the
                    // same name, the users of the later one stand alone.
                    XmsEmojiReactors& reactors = r.reactors[reaction.name] = {reaction.name, {}};
                    ReadReactors(reaction, users, reactors.users);
                  });
}

void Read(QueryThreadEmojiRequest& r, const ChatReply& reply) {
  Take(reply.json, {{"data", r.results}});
}

Text Write(const QueryEmojiCountRequest& r) {
  Json::Value body;
  Json::Value& sessions = body["sessions"];
  for (const EmojiCountQueryItem& item : r.entries) {
    const Text& jid = item.conversationJid;
    sessions.append(WriteMessage(jid, IsGroup(jid), item.messageTime, item.messageId));
  }
  return ToBody(body);
}

void Read(QueryEmojiCountRequest& r, const ChatReply& reply) {
  for (const Json::Value& element : ListOf(Member(reply.json, "data"))) {
    Text conversation, id;
    Take(element, {{"session", conversation}, {"msg_id", id}});
    // The two ids are the two levels of the map. Both are needed before it is indexed, since
    // indexing creates the entries.
    if (conversation.empty() || id.empty()) continue;
    XmsMessageEmojis& message = r.messages[conversation][id];
    Take(element, {{"last_emoji_t", message.lastReactionTime}});
    ForEachReaction(Member(element, "emojis"),
                    [&](const Reaction& reaction, const Json::Value& value, const std::string&) {
                      // Each summary is emptied before it is filled, but the message's record
                      // isn't. If a message comes twice, its reactions from both elements are
                      // kept, and for a name in both the later summary counts.
                      ReadSummary(reaction, value, message.reactions[reaction.name] = {});
                    });
  }
}

constexpr ChatRow kReactionRows[] = {
    Row<CommentEmojiRequest>("/xms/emoji/set", kZipped | kWaitsForSession),
    Row<QueryThreadEmojiRequest>("/xms/emoji/listWithDisplayname",
                                 kZipped | kInMeetings | kWaitsForSession),
    Row<QueryEmojiCountRequest>("/xms/emoji/count", kZipped | kInMeetings | kWaitsForSession),
};
const std::span<const ChatRow> g_reactionRequests = kReactionRows;

}  // namespace NV_webservice
