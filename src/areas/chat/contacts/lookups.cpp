// Dial lists, and questions whose answers the host reads itself.
#include "areas/chat/chat_call.h"
#include "chat/contact_requests.h"

namespace NV_webservice {

/// The list replaces the one on the server.
template <int32_t type>
Text Write(const SyncDialContacts<type>& r) {
  Json::Value body = Json::arrayValue;
  for (const UcsDialContact& contact : r.contacts) {
    const Json::ArrayIndex order = body.size();
    Json::Value& written = body.append({});
    written["jid"] = contact.jid;
    written["name"] = contact.name;
    written["phone"] = contact.phone;
    written["email"] = contact.email;
    written["type"] = contact.type;
    written["order"] = order;
    Json::Value& numbers = written["numbers"] = Json::arrayValue;
    for (const Text& number : contact.numbers) numbers.append(number);
  }
  return ToBody(body);
}

Text Write(const UCS_SearchAssignedGroupMember& r) {
  return ToBody(Welm::ObjectOf({{"key", r.searchKey}}));
}

Text Write(const UCS_RequestOrgChartByUserId& r) {
  Json::Value body;
  body["userId"] = r.userId;
  Json::Value& range = body["range"] = Json::arrayValue;
  if (r.inFirstRange) range.append("1");
  if (r.inSecondRange) range.append("2");
  return ToBody(body);
}

template <int32_t type>
Text Write(const UcsLookup<type>& r) {
  return r.body;
}

constexpr char kSpeedDial[] = "/api/v1/ucs/assistant/speed/dial/contacts";
constexpr char kRecentDial[] = "/api/v1/ucs/assistant/recent/dial/contacts";
constexpr ChatRow kLookupRows[] = {
    Row<UCS_RequestSpeedDialContacts>(kSpeedDial, kWithGet),
    Row<UCS_SyncSpeedDialContacts>(kSpeedDial),
    Row<UCS_RequestRecentDialContacts>(kRecentDial, kWithGet),
    Row<UCS_SyncRecentDialContacts>(kRecentDial),
    Row<UCS_SearchAssignedGroupMember>("/rcs/api/v1/assigned/group/members/search"),
    Row<UCS_RequestOrgChartByUserId>("/api/v1/ucs/org/charts"),
    Row<UCS_LPPSettingsFetch>("/api/v1/lpp/setting/lookup"),
    Row<UCS_LPPSearch>("/api/v1/lpp/search/lookup"),
};
const std::span<const ChatRow> g_lookupRequests = kLookupRows;

}  // namespace NV_webservice
