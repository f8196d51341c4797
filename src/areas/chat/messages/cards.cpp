// Cards of contacts, and who wants to know when they are available.
#include "areas/chat/conversation.h"
#include "chat/chat_requests.h"

namespace NV_webservice {

Text Write(const FetchVCardsRequest& r) {
  if (r.contacts.empty()) return {};
  Json::Value body;
  for (const VCardQueryItem& contact : r.contacts) {
    Json::Value& card = body["jids"].append({});
    card["jid"] = ConversationId(contact.jid);
    card["lastModify"] = contact.lastModified;
    if (contact.isSameOrganisation) card["isSameOrg"] = true;
    if (contact.isForced) card["isForce"] = true;
  }
  return ToBody(body);
}

Text Write(const FetchAvailableAlertRequest& r) {
  if (r.jid.empty()) return {};
  return ToBody(Welm::ObjectOf({{"jid", r.jid}}));
}

void ReadJson(const Json::Value& json, XmsAlertPeer& r) {
  const Json::Value& time = Member(json, "expire_time");
  Take(json, {{"peer", r.peer}});
  if (time.isInt64()) r.expireTime = std::to_string(time.asInt64());
}

void Read(FetchAvailableAlertRequest& r, const ChatReply& reply) {
  r.result = -1;
  Take(reply.json, {{"result", r.result}});
  Take(Member(reply.json, "data"), {{"peerlist", r.peers}});
}

constexpr ChatRow kCardRows[] = {
    Row<FetchVCardsRequest>("/xms/vcard/fetch", kQuiet),
    Row<FetchAvailableAlertRequest>("/xms/alert/subscribelist", kWaitsForSession),
};
const std::span<const ChatRow> g_cardRequests = kCardRows;

}  // namespace NV_webservice
