// Channels: finding them and their members, and the groups that can be mentioned there.
#include <algorithm>

#include "areas/chat/chat_call.h"
#include "chat/chat_requests.h"
#include "platform/numbers.h"

namespace NV_webservice {

/// The options that stand for the wanted kinds; each list is one alternative.
Json::Value GroupOptions(const std::vector<int32_t>& kinds) {
  const auto isWanted = [&](int32_t kind) { return std::ranges::count(kinds, kind) != 0; };
  const bool isFour = isWanted(4), isSeven = isWanted(7);
  Json::Value options = Json::arrayValue;
  if (isFour || isSeven) {
    Json::Value& option = options.append({});
    option.append("8");
    if (!isSeven) option.append("2");
    if (!isFour) option.append("-2");
  }
  if (isWanted(8)) options.append({}).append("16");
  return options;
}

Text Write(const SearchGroupRequest& r) {
  Json::Value body;
  body["accountId"] = r.accountId;
  body["keyword"] = r.keyword;
  body["matchType"] = r.matchType;
  body["onlyMatchJoined"] = int(r.onlyMatchJoined);
  if (!r.channelKinds.empty()) body["groupOptions"] = GroupOptions(r.channelKinds);
  body["page"] = r.page;
  body["size"] = r.size;
  body["eventId"] = r.eventId;
  body["eventSessionId"] = r.eventSessionId;
  body["archivedSessionStatus"] = r.archivedSessionStatus;
  return ToBody(body);
}

Text Write(const SearchChannelMemberRequest& r) {
  return ToBody(Welm::ObjectOf(
      {{"userName", r.userName}, {"groupId", r.channelId}, {"page", r.page}, {"size", r.size}}));
}

Text Write(const QueryIfUsersInChannelRequest& r) {
  if (r.channelJid.empty()) return {};
  Json::Value body;
  body["groupJid"] = r.channelJid;
  Json::Value& ids = body["userIds"];
  for (const Text& id : r.userIds) ids.append(id);
  return ToBody(body);
}

Text Write(const FetchMentionGroupsRequest& r) {
  return ToBody(Welm::ObjectOf({{"groupId", r.channelId}}));
}

void Read(FetchMentionGroupsRequest& r, const ChatReply& reply) {
  r.result = -1;
  Take(reply.json, {{"result", r.result}});
  const Json::Value& data = Member(reply.json, "data");
  Text channel = r.channelId;
  Take(data, {{"groupId", channel}});
  if (channel != r.channelId) return;
  for (const Json::Value& group : ListOf(Member(data, "mentionGroups"))) {
    if (!group.isObject()) continue;
    int32_t version = -1;
    XmsMentionGroup& read = r.mentionGroups.emplace_back();
    Take(group, {{"mgroupId", read.mentionGroupId},
                 {"desc", read.description},
                 {"name", read.name},
                 {"version", version}});
    read.version = version;
  }
}

Text Write(const FetchMentionGroupMembersRequest& r) {
  Json::Value body;
  body["groupId"] = r.channelId;
  body["mgroupId"] = r.mentionGroupId;
  body["size"] = r.size;
  if (!r.pageCursor.empty()) body["lastValue"] = r.pageCursor;
  return ToBody(body);
}

void Read(FetchMentionGroupMembersRequest& r, const ChatReply& reply) {
  r.result = -1;
  Take(reply.json, {{"result", r.result}, {"haveMore", r.haveMore}, {"lastValue", r.nextCursor}});
  for (const Json::Value& member : ListOf(Member(Member(reply.json, "data"), "members"))) {
    const Json::Value &group = Member(member, "mgroupId"), &name = Member(member, "username");
    const bool isOfGroup =
        group.isNull() || (group.isString() && group.asString() == r.mentionGroupId);
    if (isOfGroup && name.isString()) r.userNames.emplace_back(name.asString());
  }
}

Text Write(const FetchDecodeExternalInviteLinkRequest& r) {
  return ToBody(Welm::ObjectOf({{"id", r.linkId}, {"type", 0}}));
}

void Read(FetchDecodeExternalInviteLinkRequest& r, const ChatReply& reply) {
  r.result = -1;
  Take(reply.json, {{"result", r.result}, {"groupId", r.channelId}, {"ttl", r.timeToLive}});
  const Json::Value& option = Member(reply.json, "option");
  if (option.isUInt64()) r.option = int64_t(option.asUInt64());
  if (option.isString()) Welm::ReadNumber(option.asString(), r.option);
}

constexpr ChatRow kChannelRows[] = {
    Row<SearchGroupRequest>("/xms/channel/search"),
    Row<SearchChannelMemberRequest>("/xms/channel/search/member"),
    Row<QueryIfUsersInChannelRequest>("/xms/channel/existMembers", kWaitsForSession),
    Row<FetchMentionGroupsRequest>("/xms/channel/mentionGroups", kQuiet | kWaitsForSession),
    Row<FetchMentionGroupMembersRequest>("/xms/channel/mentionGroup/members",
                                         kQuiet | kWaitsForSession),
    Row<FetchDecodeExternalInviteLinkRequest>("/xms/channel/sharelink", kZipped | kWaitsForSession),
};
const std::span<const ChatRow> g_channelRequests = kChannelRows;

}  // namespace NV_webservice
