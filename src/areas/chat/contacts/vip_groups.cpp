// The user's groups on the server, and the members of those for VIPs.
#include "areas/chat/contacts/contact_item.h"

namespace NV_webservice {

Text Write(const UCS_RequestUCSGroupId& r) {
  Json::Value body;
  body["userId"] = r.userId;
  Json::Value& types = body["groupType"];
  for (const int32_t type : r.groupTypes) types.append(type);
  return ToBody(body);
}

void Read(UCS_RequestUCSGroupId& r, const ChatReply& reply) {
  if (r.m_result != 0) return;
  for (const Json::Value& group : ListOf(Member(reply.json, "groups"))) {
    UcsGroupIdEntry entry;
    const Json::Value& type = Member(group, "type");
    Take(group, {{"groupId", entry.groupId}});
    if (type.isUInt()) entry.type = type.asUInt();
    if (!entry.groupId.empty()) r.groupIds.push_back(std::move(entry));
  }
}

Json::Value WriteMember(const UcsVipMember& r) {
  Json::Value member;
  member["userJid"] = r.userJid;
  member["name"] = r.name;
  member["fname"] = r.firstName;
  member["lname"] = r.lastName;
  member["userType"] = r.userType;
  Json::Value& phones = member["phones"];
  for (const UcsVipPhone& phone : r.phones) {
    Json::Value& written = phones.append({});
    written["label"] = phone.label;
    written["number"] = phone.number;
  }
  return member;
}

Text Write(const UCS_RequestVipGroupAddItems& r) {
  return ToBody(Welm::ObjectOf({{"groupId", r.groupId}, {"member", WriteMember(r.member)}}));
}

void Read(UCS_RequestVipGroupAddItems& r, const ChatReply& reply) {
  if (r.m_result == 0) {
    Take(reply.json, {{"result", r.result}, {"groupId", r.replyGroupId}});
    ReadUcsContactItems(reply.json, "items", r.items);
  }
  if (r.replyGroupId.empty()) r.replyGroupId = r.groupId;
}

Text Write(const UCS_RequestVipGroupRemoveItems& r) {
  Json::Value body = Json::arrayValue;
  for (const auto& [id, jids] : r.removals) {
    Json::Value& group = body.append({});
    group["groupId"] = id;
    Json::Value& members = group["members"];
    for (const Text& jid : jids) members.append(jid);
  }
  return ToBody(body);
}

Text Write(const UCS_RequestVipGroupUpdateItems& r) {
  Json::Value body = Json::arrayValue;
  for (const UcsVipGroupUpdate& update : r.updates) {
    Json::Value& group = body.append({});
    group["groupId"] = update.groupId;
    Json::Value& members = group["member"];
    for (const UcsVipMember& member : update.members) members.append(WriteMember(member));
  }
  return ToBody(body);
}

void ReadJson(const Json::Value& json, UcsVipGroupResult& r) {
  Take(json, {{"groupId", r.groupId}});
  ReadUcsContactItems(json, "items", r.items);
}

template <class Request>
void ReadUcsVipGroups(Request& r, const Json::Value& json) {
  if (r.m_result == 0) Take(json, {{"result", r.reply.result}, {"groups", r.reply.groups}});
}

void Read(UCS_RequestVipGroupRemoveItems& r, const ChatReply& reply) {
  ReadUcsVipGroups(r, reply.json);
}

void Read(UCS_RequestVipGroupUpdateItems& r, const ChatReply& reply) {
  ReadUcsVipGroups(r, reply.json);
}

constexpr ChatRow kVipGroupRows[] = {
    Row<UCS_RequestUCSGroupId>("/api/v1/ucs/currectuser/groups"),
    Row<UCS_RequestVipGroupAddItems>("/api/v1/ucs/vipgroup/member/add"),
    Row<UCS_RequestVipGroupRemoveItems>("/api/v1/ucs/vipgroup/member/delete"),
    Row<UCS_RequestVipGroupUpdateItems>("/api/v1/ucs/vipgroup/member/update"),
};
const std::span<const ChatRow> g_vipGroupRequests = kVipGroupRows;

}  // namespace NV_webservice
