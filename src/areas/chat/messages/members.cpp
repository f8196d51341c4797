// The user's channels, their members, and where these stand in a huddle.
#include "areas/chat/conversation.h"
#include "chat/chat_requests.h"

namespace NV_webservice {

/// A page of what belongs to that address. Without one the body is empty.
template <class Request>
Json::Value WritePage(const Request& r, const char* name, const Text& jid, int32_t size) {
  Json::Value body;
  body[name] = jid;
  body["page"] = r.page;
  body["size"] = size;
  // The cursor is left out when empty, as it is for the first page.
  if (!r.pageCursor.empty()) body["lastValue"] = r.pageCursor;
  return body;
}

Text Write(const FetchGroupListRequest& r) {
  if (r.userJid.empty()) return {};
  Json::Value body = WritePage(r, "userJid", r.userJid, 500);
  body["needDetail"] = true;
  return ToBody(body);
}

Text Write(const FetchGroupMembersRequest& r) {
  if (r.groupJid.empty()) return {};
  Json::Value body = WritePage(r, "groupJid", r.groupJid, 200);
  body["needMemberDetail"] = true;
  body["needGroupDetail"] = true;
  return ToBody(body);
}

Text Write(const FetchGroupMembersPositionRequest& r) {
  return r.groupJid.empty() ? Text() : ToBody(WritePage(r, "groupJid", r.groupJid, 200));
}

/// Those who have not moved yet count as moved now, one after the other.
void Read(FetchGroupMembersPositionRequest& r, const ChatReply& reply) {
  const Json::Value& data = Member(reply.json, "data");
  // The result and the cursor stand beside "data" and are read even when there are no members.
  Take(reply.json, {{"result", r.result}, {"lastValue", r.nextCursor}});
  Take(data, {{"positionVersion", r.positionVersion}});
  // The clock is read once and then counted up, which keeps the order of the reply and gives the
  // members without a time distinct values. At 5000, two such members get 5000 and 5001; one that
  // has its own time between them uses up no number.
  int64_t next = NowInMs();
  for (const Json::Value& member : ListOf(Member(data, "members"))) {
    // Positions are added to those already in the request, so several pages gather in one list.
    XmsMemberPosition& read = r.positions.emplace_back();
    Take(member, {{"userJid", read.userJid},
                  {"row", read.row},
                  {"column", read.column},
                  {"move_t", read.moveTime}});
    if (Member(member, "move_t").isNull()) read.moveTime = next++;
  }
}

std::optional<Text> Write(const FetchGroupPendingContactRequest& r) {
  // With no sessions there is no body at all, as opposed to an empty one.
  if (r.sessionIds.empty()) return {};
  Json::Value body;
  for (const Text& id : r.sessionIds) body["sessions"].append(id);
  return ToBody(body);
}

void ReadJson(const Json::Value& json, XmsPendingInvitee& r) {
  Take(json, {{"invitee_email", r.email}, {"update_t", r.updateTime}});
}

/// A session that is known already keeps its invitees.
void Read(FetchGroupPendingContactRequest& r, const ChatReply& reply) {
  const Json::Value& data = Member(reply.json, "data");
  Take(reply.json, {{"result", r.result}});
  // The result has been taken by now, so it is kept even if "data" is no object. The test is
  // needed before getMemberNames, which accepts only an object or null.
  if (!data.isObject()) return;
  for (const std::string& id : data.getMemberNames()) {
    std::vector<XmsPendingInvitee> invitees;
    Take(data, {{id.c_str(), invitees}});
    // A session whose list is empty gets no entry, so every entry added here has at least one
    // invitee.
    if (!invitees.empty()) r.invitees.emplace(id, std::move(invitees));
  }
}

constexpr ChatRow kMemberRows[] = {
    Row<FetchGroupListRequest>("/xms/channel/userChannels", kWaitsForSession),
    Row<FetchGroupMembersRequest>("/xms/channel/members", kWaitsForSession),
    Row<FetchGroupPendingContactRequest>("/xms/user/externalInviters", kWaitsForSession),
    Row<FetchGroupMembersPositionRequest>("/xms/channel/members/huddleView"),
};
const std::span<const ChatRow> g_memberRequests = kMemberRows;

}  // namespace NV_webservice
