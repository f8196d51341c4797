// A user's contacts at Google.
#include <algorithm>

#include "areas/calendar_mail/providers/google/client.h"
#include "core/constants.h"
#include "platform/json.h"
#include "platform/log.h"

using namespace NV_webservice::httprequest;
using Text = Welm::CStringT;
using Welm::Take;

namespace {

constexpr char kPersonFields[] = "names,emailAddresses,phoneNumbers,memberships";
constexpr int32_t kPatchPerson = 130, kFetchPerson = 131;

struct PhoneKind {
  int32_t type;
  const char* name;
};

constexpr PhoneKind kPhoneKinds[] = {
    {kGoogleVoice, "googleVoice"}, {kPager, "pager"},           {kHomeFax, "homeFax"},
    {kBusinessFax, "workFax"},     {kOtherPhone, "other"},      {kMobilePhone, "mobile"},
    {kBusinessPhone, "work"},      {kCompanyMainPhone, "main"}, {kHomePhone, "home"},
};

/// Empty for a type that Google doesn't know.
Text NameOfPhoneType(int32_t type) {
  const auto* const kind = std::ranges::find(kPhoneKinds, type, &PhoneKind::type);
  return kind == std::end(kPhoneKinds) ? "" : kind->name;
}

Json::Value PhoneOf(const Text& type, const Text& number) {
  return Welm::ObjectOf({{"type", type}, {"value", number}});
}

void AddPhone(const Json::Value& json, ThirdPartyContact& contact) {
  Text number, name = "Unknown";
  Take(json, {{"value", number}, {"type", name}});
  if (number.empty()) return;
  const auto* const kind = std::ranges::find_if(
      kPhoneKinds, [&name](const PhoneKind& known) { return name == known.name; });
  if (kind != std::end(kPhoneKinds)) {
    contact.m_phones.emplace(kind->type, number);
  } else {
    contact.m_otherPhones.emplace(name == "grandcentral" ? "Google Voice" : name, number);
  }
}

bool IsMyContact(const Json::Value& person) {
  const Json::Value& memberships = Welm::Member(person, "memberships");
  return std::any_of(memberships.begin(), memberships.end(), [](const Json::Value& membership) {
    return Welm::Member(Welm::Member(membership, "contactGroupMembership"),
                        "contactGroupResourceName") == g_GoogleMyContactsGroup;
  });
}

/// The first of several, which is the one that counts.
const Json::Value& FirstOf(const Json::Value& person, const char* name) {
  const Json::Value& all = Welm::Member(person, name);
  return all.isArray() && !all.empty() ? all[0] : Json::Value::nullSingleton();
}

/// False for somebody whom the user hasn't among his contacts, or of whom nothing is known.
bool ReadGooglePerson(const Json::Value& json, ThirdPartyContact& contact) {
  if (!IsMyContact(json)) return false;
  contact.m_folderId = g_GoogleMyContactsGroup;
  Take(json, {{"resourceName", contact.m_id}, {"etag", contact.m_changeKey}});
  Take(FirstOf(json, "names"),
       {{"givenName", contact.m_firstName}, {"familyName", contact.m_lastName}});
  Take(FirstOf(json, "emailAddresses"), {{"value", contact.m_email}});
  for (const Json::Value& phone : Welm::Member(json, "phoneNumbers")) AddPhone(phone, contact);
  return !contact.m_firstName.empty() || !contact.m_lastName.empty() || !contact.m_email.empty() ||
         !contact.m_phones.empty() || !contact.m_otherPhones.empty();
}

/// The name is the log's.
int32_t ReadPeople(const char* name, Reply& reply,
                   const std::function<bool(const Json::Value& json)>& read) {
  constexpr int32_t kGood = 200, kCreated = 201;
  const bool isGood = reply.Status() == kGood || reply.Status() == kCreated;
  const int32_t code =
      ReadFromGoogle(reply, [&](const Json::Value& json) { return isGood && read(json); });
  if (code) {
    Welm::Log(Welm::LogLevel::Error, "3REVA - [CQuroGoogleWebAPI::OnResponseFor_", name,
              "] Failed to parse response data, result 0, data: ", reply.Body().size(),
              ", reqid: ", reply.Id());
  }
  return code;
}

}  // namespace

Draft CQuroGoogleWebAPI::AskPeople(const Secret& token, HttpMethod method, int32_t type) {
  Draft draft = Ask(method, g_GooglePeopleHost, "v1", type);
  draft.NoCommonHeaders().Needs(token).Bearer(token.Reveal()).RefuseIf(!m_contactsSink);
  return draft;
}

bool CQuroGoogleWebAPI::SendForContacts(Draft& draft, Text& id, ReplyReader read) {
  return Send(draft, id, [this, read = std::move(read)](Reply& reply) {
    constexpr int32_t kUnauthorized = 401, kNewTokenWanted = 5018;
    if (reply.HasFailed() || reply.Status() != kUnauthorized) {
      read(reply);
    } else if (m_sink) {
      m_sink->OnListCalendar(reply.Id(), kNewTokenWanted, {}, {}, false);
    }
  });
}

bool CQuroGoogleWebAPI::ListFolders(const Secret& token, Text& id) {
  Draft draft = AskPeople(token, kGet, 127);
  draft.Path(g_GoogleMyContactsGroup).Query("groupFields", Escaped("memberCount,name"));
  return SendForContacts(draft, id, [this](Reply& reply) {
    std::vector<ThirdPartyContactFolder> folders;
    const int32_t code = ReadPeople("ListFolders", reply, [&](const Json::Value& json) {
      ThirdPartyContactFolder folder{.m_source = kGoogleContacts, .m_memberCount = -1};
      Take(json, {{"resourceName", folder.m_id},
                  {"formattedName", folder.m_displayName},
                  {"memberCount", folder.m_memberCount}});
      const bool isRead = folder.m_id == g_GoogleMyContactsGroup && folder.m_memberCount >= 0;
      if (isRead) folders.push_back(folder);
      return isRead;
    });
    if (m_contactsSink) m_contactsSink->OnListContactFolders(reply.Id(), code, folders);
  });
}

bool CQuroGoogleWebAPI::RetrieveAllContacts(const Secret& token, const Text& pageToken, Text& id) {
  Draft draft = AskPeople(token, kGet, 128);
  draft.Path("people/me/connections")
      .Query("personFields", Escaped(kPersonFields))
      .Query("sortOrder", "LAST_MODIFIED_DESCENDING")
      .Query("pageSize", 200);
  if (!pageToken.empty()) draft.Query("pageToken", AsGiven(pageToken));
  draft.Query("alt", "json");
  return SendForContacts(draft, id, [this](Reply& reply) {
    ThirdPartyContactList list{.m_source = kGoogleContacts};
    Text nextPage;
    const int32_t code = ReadPeople("RetrieveAllContacts", reply, [&](const Json::Value& json) {
      Take(json, {{"nextPageToken", nextPage}});
      if (!json.isObject() || json.isMember("error")) return false;
      for (const Json::Value& person : Welm::Member(json, "connections")) {
        ThirdPartyContact contact;
        if (ReadGooglePerson(person, contact)) list.m_contacts.push_back(std::move(contact));
      }
      return true;
    });
    if (m_contactsSink) m_contactsSink->OnNextPageToken(g_GoogleMyContactsGroup, nextPage);
    if (!m_contactsSink) return;  // the host may have left just now
    m_contactsSink->OnRetrieveAllContacts(reply.Id(), code, list, {});
  });
}

// Changes.

void CQuroGoogleWebAPI::TellContact(Reply& reply) {
  ThirdPartyContactList list{.m_source = kGoogleContacts};
  ThirdPartyContact contact;
  const int32_t code = ReadPeople("ChangeContact", reply, [&](const Json::Value& json) {
    return ReadGooglePerson(json, contact);
  });
  if (!code) list.m_contacts.push_back(std::move(contact));
  if (m_contactsSink) m_contactsSink->OnContactChanged(reply.Id(), code, list);
}

bool CQuroGoogleWebAPI::CreateContact(const Secret& token, const ThirdPartyContact& contact,
                                      Text& id) {
  if (contact.m_phones.empty()) return false;
  const auto& [type, number] = *contact.m_phones.begin();
  const Text phoneType = NameOfPhoneType(type);
  Json::Value json;
  json["emailAddresses"][0]["value"] = contact.m_email;
  json["memberships"][0]["contactGroupMembership"]["contactGroupResourceName"] =
      g_GoogleMyContactsGroup;
  json["names"][0]["familyName"] = contact.m_lastName;
  json["names"][0]["givenName"] = contact.m_firstName;
  json["phoneNumbers"][0] = PhoneOf(phoneType, number);
  Draft draft = AskPeople(token, kPost, 129);
  draft.Path("people:createContact")
      .Query("personFields", Escaped(kPersonFields))
      .Query("alt", "json")
      .Needs(phoneType)
      .Needs(number)
      .Json(json);
  return SendForContacts(draft, id, [this](Reply& reply) { TellContact(reply); });
}

/// An update is repeated once when somebody else has changed the contact meanwhile. All that this
/// needs travels with it.
struct CQuroGoogleWebAPI::Update {
  Secret token;
  ThirdPartyContact contact;
  Text id;  // by which the host knows it; empty: this is the first one
};

bool CQuroGoogleWebAPI::UpdateContact(const Secret& token, const ThirdPartyContact& contact,
                                      Text& id) {
  Json::Value person;
  person["etag"] = contact.m_changeKey;
  person["resourceName"] = contact.m_id;
  Json::Value& phones = person["phoneNumbers"] = Json::arrayValue;
  for (const auto& [type, number] : contact.m_phones) {
    phones.append(PhoneOf(NameOfPhoneType(type), number));
  }
  for (const auto& [name, number] : contact.m_otherPhones) phones.append(PhoneOf(name, number));
  return SendUpdate({token, contact, {}}, person, id);
}

bool CQuroGoogleWebAPI::SendUpdate(const Update& update, const Json::Value& person, Text& id) {
  Draft draft = AskPeople(update.token, kPatch, kPatchPerson);
  AddPath(draft.Needs(update.contact.m_id), update.contact.m_id + ":updateContact")
      .Query("updatePersonFields", "phoneNumbers")
      .Query("alt", "json")
      .Query("personFields", Escaped(kPersonFields))
      .Id(update.id)
      .Json(person);
  return SendForContacts(draft, id, [this, update](Reply& reply) {
    const Json::Value* const json = reply.Json();
    const bool isOutdated =
        json && Welm::Member(Welm::Member(*json, "error"), "code") == 400 &&
        Welm::Member(Welm::Member(*json, "error"), "status") == "FAILED_PRECONDITION";
    const bool mayRepeat = update.id.empty() && isOutdated;
    if (mayRepeat && Repeat({update.token, update.contact, reply.Id()})) return;
    TellContact(reply);
  });
}

/// Adds the contact's first number to those that Google has by now.
bool CQuroGoogleWebAPI::Repeat(const Update& update) {
  const ThirdPartyContact& contact = update.contact;
  if (contact.m_changeKey.empty() || contact.m_phones.empty()) return false;
  const auto& [type, number] = *contact.m_phones.begin();
  const Json::Value phone = PhoneOf(NameOfPhoneType(type), number);
  if (phone["type"] == "" || number.empty()) return false;

  Draft draft = AskPeople(update.token, kGet, kFetchPerson);
  AddPath(draft, contact.m_id)
      .Query("personFields", "phoneNumbers")
      .Query("alt", "json")
      .Id(update.id);
  Text id;
  return SendForContacts(draft, id, [this, update, phone](Reply& reply) {
    const int32_t code = ReadPeople("ChangeContact", reply, [&](const Json::Value& json) {
      const Json::Value& phones = Welm::Member(json, "phoneNumbers");
      if (!json.isObject() || !(phones.isNull() || phones.isArray())) return false;
      Json::Value person = json;
      person["phoneNumbers"].append(phone);
      Text id;
      return SendUpdate(update, person, id);
    });
    if (code && m_contactsSink) {
      m_contactsSink->OnContactChanged(update.id, code, {.m_source = kGoogleContacts});
    }
  });
}
