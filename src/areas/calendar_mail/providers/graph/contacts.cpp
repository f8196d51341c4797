#include "areas/calendar_mail/providers/graph/client.h"
#include "core/constants.h"
#include "platform/json.h"
#include "platform/log.h"
#include "platform/numbers.h"
#include "result_codes.h"

using namespace NV_webservice::httprequest;
using Text = Welm::CStringT;
using Welm::Log;
using Welm::LogLevel;
using Welm::Take;

Draft CQuroGraphWebService::Contacts(HttpMethod method) {
  Draft draft = Ask(method, m_server);
  draft.RefuseIf(!m_contactsSink).EndsWithOwner();
  return draft;
}

// Reading.

namespace {

constexpr int32_t kNoPatience = 5036;

void TakePhones(const Json::Value& json, int32_t type, ThirdPartyContact& contact) {
  std::vector<Text> numbers;
  json.isArray() ? Welm::ReadJson(json, numbers) : Welm::ReadJson(json, numbers.emplace_back());
  for (const Text& number : numbers) {
    if (!number.empty()) contact.m_phones.emplace(type, number);
  }
}

/// One without an id is passed over.
void ReadContact(const Json::Value& json, ThirdPartyContactList& list) {
  ThirdPartyContact contact;
  Take(json, {{"id", contact.m_id},
              {"givenName", contact.m_firstName},
              {"surname", contact.m_lastName},
              {"parentFolderId", contact.m_folderId},
              {"@odata.etag", contact.m_changeKey}});
  if (contact.m_id.empty()) return;
  if (contact.m_firstName.empty() && contact.m_lastName.empty()) {
    Take(json, {{"companyName", contact.m_firstName}});
  }
  for (const Json::Value& email : Welm::Member(json, "emailAddresses")) {
    if (!Welm::Member(email, "address").isString()) continue;
    Take(email, {{"address", contact.m_email}});
    break;
  }
  TakePhones(json["homePhones"], kHomePhone, contact);
  TakePhones(json["businessPhones"], kBusinessPhone, contact);
  TakePhones(json["mobilePhone"], kMobilePhone, contact);
  const bool isRemoved = !json["@removed"].isNull();
  (isRemoved ? list.m_removed : list.m_contacts).push_back(std::move(contact));
}

struct Links {
  Text next;
  Text delta;
};

int32_t ReadPage(const Text& body, ThirdPartyContactList& list, Links& links) {
  Json::Value json;
  if (!Welm::ParseJson(body, json) || !Welm::Member(json, "value").isArray())
    return ResultCode::kUnreadable;
  Take(json, {{"@odata.nextLink", links.next}, {"@odata.deltaLink", links.delta}});
  for (const Json::Value& contact : json["value"]) ReadContact(contact, list);
  return 0;
}

int32_t ReadOne(const Text& body, ThirdPartyContactList& list) {
  Json::Value json;
  if (Welm::ParseJson(body, json)) ReadContact(json, list);
  return list.m_contacts.empty() && list.m_removed.empty() ? ResultCode::kUnreadable : 0;
}

int32_t ReadFolders(const Text& body, std::vector<ThirdPartyContactFolder>& folders) {
  Json::Value json;
  if (!Welm::ParseJson(body, json) || !Welm::Member(json, "value").isArray())
    return ResultCode::kUnreadable;
  ThirdPartyContactFolder root{.m_displayName = "Contacts", .m_source = kGraphContacts};
  for (const Json::Value& element : json["value"]) {
    ThirdPartyContactFolder folder{.m_source = kGraphContacts};
    Take(element, {{"id", folder.m_id},
                   {"displayName", folder.m_displayName},
                   {"parentFolderId", root.m_id}});
    if (!folder.m_id.empty() && !folder.m_displayName.empty()) folders.push_back(folder);
  }
  folders.insert(folders.begin(), root);
  return 0;
}

}  // namespace

bool CQuroGraphWebService::Graph_ListContactFolders(Text& id) {
  Draft draft = Contacts(kGet);
  draft.Path("me/contactFolders").Query("$top", 200);
  return Send(174, draft.Finish(), id, [this](const Call& call) {
    std::vector<ThirdPartyContactFolder> folders;
    const int32_t code = call.m_result ? call.m_result : ReadFolders(call.m_responseBody, folders);
    if (m_contactsSink) m_contactsSink->OnContactFolders(call.m_requestId, code, folders);
  });
}

Draft& CQuroGraphWebService::Page(Draft& draft, const Text& folderId) {
  constexpr uint32_t kMostPatience = 24 * 60 * 60;
  uint32_t seconds = 0;
  const auto patience = m_patience.find(folderId);
  if (patience != m_patience.end()) Welm::StringToUInt(patience->second, seconds);
  return draft.Header("Prefer", g_GraphMaxPageSizePreference)
      .ReplyHeaders()
      .After(int32_t(std::min(seconds, kMostPatience)) * 1000);
}

int32_t CQuroGraphWebService::ResultOfPage(const Call& call, const Text& folderId) {
  constexpr int32_t kTooManyRequests = 429;
  if (call.m_result == 0) {
    m_patience.erase(folderId);
    return 0;
  }
  LogContactReply(LogLevel::Error, call, "error str: ", call.m_result);
  if (uint32_t(call.m_result) % 1000 != kTooManyRequests) return call.m_result;
  m_patience[folderId] = call.m_retryAfterText;
  return kNoPatience;
}

bool CQuroGraphWebService::Graph_RetrieveAllContacts(Text& id, const Text& folderId,
                                                     const Text& nextLink) {
  Log(LogLevel::Info,
      "3REVA - [CQuroGraphWebService::Graph_RetrieveAllContacts] folderID: ", folderId,
      ", nextlink: ", nextLink.size());
  Draft draft = Contacts(kGet);
  if (nextLink.empty()) {
    draft.Path("me");
    if (!folderId.empty()) draft.Path("contactfolders").Segment(Escaped(folderId));
    draft.Path("contacts").Query("$top", 200).Query("$count", "true").Query("$skip", 0);
    draft.Query("$select", g_GraphContactsSelect);
  } else {
    FollowLink(draft, nextLink);
  }
  return Send(171, Page(draft, folderId).Finish(), id, [this, folderId](const Call& call) {
    ThirdPartyContactList list{.m_source = kGraphContacts};
    Links links;
    int32_t code = ResultOfPage(call, folderId);
    if (!code) code = ReadPage(call.m_responseBody, list, links);
    const bool isNamed = !folderId.empty() || list.m_contacts.empty();
    const Text folder = isNamed ? folderId : list.m_contacts.front().m_folderId;
    // The host may leave with any of these calls.
    if (!code && m_contactsSink) m_contactsSink->OnNextLink(folder, links.next);
    if (!code && m_contactsSink) m_contactsSink->OnDeltaLink(folder, {});
    if (m_contactsSink) m_contactsSink->OnAllContactsPage(call.m_requestId, code, list, folder);
  });
}

bool CQuroGraphWebService::Graph_RefreshContacts(const Text& folderId, const Text& deltaLink) {
  Draft draft = Contacts(kGet);
  if (deltaLink.empty()) {
    draft.Path("me/contactFolders").Segment(Escaped(folderId)).Path("contacts/delta");
    draft.Query("$select", g_GraphContactsSelect);
  } else {
    FollowLink(draft, deltaLink);
  }
  Text id;
  const auto tell = [this, folderId](const Call& call) {
    ThirdPartyContactList list{.m_source = kGraphContacts};
    Links links;
    int32_t code = ResultOfPage(call, folderId);
    if (!code) code = ReadPage(call.m_responseBody, list, links);
    if (!list.m_removed.empty()) list.m_removed.front().m_folderId = folderId;
    // The host may leave with any of these calls.
    const auto& sink = m_contactsSink;
    if (!code && sink) sink->OnNextLink(folderId, links.next);
    if (!code && sink) sink->OnDeltaLink(folderId, links.delta);
    if (!list.m_contacts.empty() && sink) sink->OnContactsChanged(call.m_requestId, code, list);
    if (!list.m_removed.empty() && sink) sink->OnContactsRemoved(call.m_requestId, code, list);
    if (sink) sink->OnRefreshDone(call.m_requestId, code, list, folderId);
  };
  if (!Send(176, Page(draft, folderId).Finish(), id, tell)) return false;
  Log(LogLevel::Info, "3REVA - [CQuroGraphWebService::Graph_RefreshContacts] Emit request:", id,
      ", folderid: ", folderId);
  return true;
}

bool CQuroGraphWebService::Graph_GetContact(const Text& path, const Text& action) {
  Draft draft = Contacts(kGet);
  AddPath(draft, path).Query("$select", g_GraphContactsSelect);
  const bool isAwaited = action == "create" || action == "update";
  Text id;
  const auto tell = [this, isAwaited](const Call& call) {
    if (isAwaited) TellContact(call);
  };
  if (!Send(175, draft.Finish(), id, tell)) return false;
  Log(LogLevel::Info, "3REVA - [CQuroGraphWebService::Graph_GetContact] Emit request:", id,
      ", notificationAction: ", action);
  return true;
}

void CQuroGraphWebService::TellContact(const Call& call) {
  ThirdPartyContactList list{.m_source = kGraphContacts};
  const int32_t code = call.m_result ? call.m_result : ReadOne(call.m_responseBody, list);
  if (m_contactsSink) m_contactsSink->OnContactsChanged(call.m_requestId, code, list);
}

// Writing.

namespace {

constexpr int32_t kCreateContact = 172, kUpdateContact = 173;

/// The member for the kind of the contact's first number, with all numbers of that kind or with
/// just that one. False: there is none, or Microsoft keeps no such numbers.
bool AddPhones(const ThirdPartyContact& contact, bool all, Json::Value& json) {
  if (contact.m_phones.empty()) return false;
  const auto& [type, number] = *contact.m_phones.begin();
  if (number.empty()) return false;
  if (type == kMobilePhone) json["mobilePhone"] = number;
  if (type != kBusinessPhone && type != kHomePhone) return type == kMobilePhone;
  Json::Value& numbers = json[type == kBusinessPhone ? "businessPhones" : "homePhones"];
  const auto [first, last] = contact.m_phones.equal_range(type);
  for (auto phone = first; phone != last; ++phone) {
    if (all || phone == first) numbers.append(phone->second);
  }
  return true;
}

}  // namespace

bool CQuroGraphWebService::SendContact(int32_t typedId, Draft& draft, bool isComplete, Text& id) {
  if (!isComplete) {
    Log(LogLevel::Error, "[3REVA - CQuroGraphRequestFactory::Compose",
        typedId == kCreateContact ? "Create" : "Update", "ContactRequest] required feild empty!");
  }
  draft.RefuseIf(!isComplete);
  return Send(typedId, draft.Finish(), id, [this](const Call& call) { TellContact(call); });
}

bool CQuroGraphWebService::Graph_CreateContact(Text& id, const ThirdPartyContact& contact) {
  Json::Value json;
  const bool hasPhone = AddPhones(contact, false, json);
  json["givenName"] = contact.m_firstName;
  if (!contact.m_lastName.empty()) json["surname"] = contact.m_lastName;
  if (!contact.m_email.empty()) {
    Json::Value& email = json["emailAddresses"][0];
    email["name"] = email["address"] = contact.m_email;
  }
  Draft draft = Contacts(kPost);
  draft.Path("me");
  if (!contact.m_folderId.empty()) {
    draft.Path("contactFolders").Segment(Escaped(contact.m_folderId));
  }
  draft.Path("contacts").Json(json);
  return SendContact(kCreateContact, draft, hasPhone && !contact.m_firstName.empty(), id);
}

bool CQuroGraphWebService::Graph_UpdateContact(Text& id, const ThirdPartyContact& contact) {
  Json::Value json;
  const bool hasPhone = AddPhones(contact, true, json);
  Draft draft = Contacts(kPatch);
  draft.Path("me/contactFolders")
      .Segment(Escaped(contact.m_folderId))
      .Path("contacts")
      .Segment(Escaped(contact.m_id))
      .Json(json);
  return SendContact(kUpdateContact, draft, hasPhone, id);
}
