#include "areas/calendar_mail/providers/notification_service.h"

#include <algorithm>

#include "areas/calendar_mail/event_json.h"
#include "areas/calendar_mail/event_times.h"
#include "areas/calendar_mail/providers/contact_phones.h"
#include "core/constants.h"
#include "platform/json.h"
#include "result_codes.h"

using namespace NV_webservice::httprequest;
using Welm::Take;

namespace {

using Text = Welm::CStringT;

constexpr int32_t kRefused = 5040, kBusy = 5030, kUnreadable = -1;

/// The reply's "data". Null, and the service's own `error`, when there is none.
Json::Value DataOf(const Text& body, uint32_t& error) {
  Json::Value json, data;
  if (Welm::ParseJson(body, json)) Take(json, {{"code", error}, {"data", data}});
  return error ? Json::Value() : data;
}

}  // namespace

Draft CQuroNWSWebService::Ask(HttpMethod method, const char* path) {
  const CQuroSessionMemo& key = m_core.session.GetMemo(kWebSessionMemo);
  Draft draft(m_core.context, method, m_core.context.GetWebServerURL(), path, kTypedRequest);
  draft.NoCommonHeaders().Needs(key.m_value).Header(g_QakHeaderName, key.m_value.Reveal());
  draft.RefuseIf(!key.HasExpiry() || key.m_expiry < Welm::Time::Now());
  if (method == kGet || method == kDelete) draft.Header("Content-Type", "application/json");
  return draft;
}

Draft CQuroNWSWebService::AskForEvents(HttpMethod method) {
  Draft draft = Ask(method, g_NwsEventsImpersonationPath);
  draft.RefuseIf(!m_sink);
  return draft;
}

Draft CQuroNWSWebService::AskForContacts(HttpMethod method, const char* path) {
  Draft draft = Ask(method, path);
  draft.RefuseIf(!m_contactsSink).EndsWithOwner();
  return draft;
}

void CQuroNWSWebService::ReadReply(BaseRequest& typed, Reply& reply) {
  auto& call = static_cast<Call&>(typed);
  if (reply.Status() == 401) {
    call.m_result = kRefused;
  } else if (reply.Status() == 200) {
    call.m_result = TakeBody(call, reply);
  } else {
    call.m_result = int32_t(reply.Request().GetErrorCode());
  }
}

// Events.

bool CQuroNWSWebService::NWS_ListEvents(Welm::Time start, Welm::Time end, const Text&) {
  const Period period = PeriodOrToday(start, end);
  Draft draft = AskForEvents(kGet);
  draft.Query("startTime", FormatUTCTimeSeconds(period.begin))
      .Query("endTime", FormatUTCTimeSeconds(period.end));
  Text id;
  return Send(251, draft.Finish(), id, [this](const Call& call) {
    std::vector<CalendarEventItem> events;
    Text nextLink;  // the service has no pages
    const int32_t code =
        call.m_result ? call.m_result : ParseEventListData(call.m_responseBody, nextLink, events);
    if (m_sink) m_sink->OnListEvents(call.m_requestId, code, events);
  });
}

bool CQuroNWSWebService::NWS_GetEvent(Text& id, const Text& eventId, const Text& tag, const Text&) {
  Draft draft = AskForEvents(kGet);
  draft.Needs(eventId).Query("eventId", Escaped(eventId));
  return Send(253, draft.Finish(), id, [this, tag](const Call& call) {
    CalendarEventItem event;
    const int32_t code = call.m_result ? call.m_result : ParseEventData(call.m_responseBody, event);
    if (m_sink) m_sink->OnGetEvent(call.m_requestId, code, event, tag);
  });
}

bool CQuroNWSWebService::NWS_DeleteEvent(Text& id, const Text& eventId, const Text&) {
  Draft draft = AskForEvents(kDelete);
  draft.Needs(eventId).Query("eventId", Escaped(eventId));
  return Send(252, draft.Finish(), id, [this, eventId](const Call& call) {
    uint32_t error = 0;
    DataOf(call.m_responseBody, error);
    const int32_t code = !call.m_result && error ? ResultCode::kIncomplete : call.m_result;
    if (m_sink) m_sink->OnDeleteEvent(call.m_requestId, code, eventId);
  });
}

// Contacts.

namespace {

ThirdPartyContact ReadContact(const Json::Value& json) {
  ThirdPartyContact contact;
  Take(json, {{"contactId", contact.m_id},
              {"folderId", contact.m_folderId},
              {"firstName", contact.m_firstName},
              {"lastName", contact.m_lastName},
              {"changeKey", contact.m_changeKey},
              {"emailAddress1", contact.m_email}});
  const Json::Value& phones = Welm::Member(json, "phoneNumbers");
  if (!phones.isObject()) return contact;
  for (auto phone = phones.begin(); phone != phones.end(); ++phone) {
    Text number;
    Welm::ReadJson(*phone, number);
    const int32_t type = GetPhoneTypeOfName(phone.name());
    if (type && !number.empty()) contact.m_phones.emplace(type, number);
  }
  return contact;
}

int32_t Unreadable(const GraphWebRequestBase& call) {
  LogContactReply(Welm::LogLevel::Error, call,
                  "failed to parse, result: 0, data: ", int64_t(call.m_responseBody.size()));
  return kUnreadable;
}

/// A user without folders has no data. False: the reply tells nothing of folders.
bool ReadFolders(const Text& body, std::vector<ThirdPartyContactFolder>& folders) {
  Json::Value json;
  uint32_t error = 0;
  if (!Welm::ParseJson(body, json) || !json.isObject()) return false;
  Take(json, {{"code", error}});
  const Json::Value& data = json["data"];
  if (error || !(data.isArray() || data.empty())) return false;
  for (const Json::Value& element : data) {
    ThirdPartyContactFolder folder{.m_source = kNotificationServiceContacts};
    Take(element, {{"folderId", folder.m_id}, {"name", folder.m_displayName}});
    if (!folder.m_id.empty() && !folder.m_displayName.empty()) folders.push_back(folder);
  }
  return true;
}

/// Of several phone numbers, the service only takes one.
Json::Value FirstPhone(const ThirdPartyContact& contact) {
  Json::Value phones;
  if (contact.m_phones.empty()) return phones;
  const auto& [type, number] = *contact.m_phones.begin();
  phones[GetPhoneNameOfType(type)] = number;
  return phones;
}

}  // namespace

bool CQuroNWSWebService::NWS_ListFolders(Text& id) {
  Draft draft = AskForContacts(kGet, g_NwsFoldersImpersonatedPath);
  return Send(256, draft.Finish(), id, [this](const Call& call) {
    int32_t code = call.m_result;
    std::vector<ThirdPartyContactFolder> folders;
    if (!code && !ReadFolders(call.m_responseBody, folders)) code = Unreadable(call);
    if (m_contactsSink) m_contactsSink->OnListContactFolders(call.m_requestId, code, folders);
  });
}

bool CQuroNWSWebService::NWS_ListContacts(Text& id, const Text& folderId, int32_t offset,
                                          int32_t pageSize) {
  constexpr int32_t kPatience = 5000;  // milliseconds, for each time that the provider was busy
  const auto busy = m_busy.find(folderId);
  Draft draft = AskForContacts(kGet, g_NwsContactsImpersonatedPath);
  draft.Needs(folderId)
      .Query("folderId", Escaped(folderId))
      .Query("pageSize", pageSize)
      .Query("offset", offset)
      .After(busy == m_busy.end() ? 0 : busy->second * kPatience);
  return Send(257, draft.Finish(), id, [this, folderId](const Call& call) {  //
    TellPage(call, folderId);
  });
}

void CQuroNWSWebService::TellPage(const Call& call, const Text& folderId) {
  constexpr uint32_t kBusyErrors[] = {30096201, 30096202, 30096209, 30096210,
                                      30096225, 30096226, 30096227};
  constexpr int32_t kMostTries = 2;
  ThirdPartyContactList list{.m_source = kNotificationServiceContacts};
  Text nextOffset;
  int32_t code = call.m_result;
  if (!code) {
    uint32_t error = 0;
    const Json::Value data = DataOf(call.m_responseBody, error);
    if (std::ranges::find(kBusyErrors, error) != std::end(kBusyErrors)) {
      code = kBusy;
    } else if (!data.isObject()) {
      code = Unreadable(call);
    } else {
      if (data["nextPageOffset"].isUInt()) nextOffset = data["nextPageOffset"].asString();
      for (const Json::Value& contact : data["contacts"]) {
        if (!contact.isNull()) list.m_contacts.push_back(ReadContact(contact));
      }
    }
  }

  if (code == kBusy && m_busy[folderId] < kMostTries) {
    ++m_busy[folderId];
  } else {
    if (code == kBusy) code = kUnreadable;
    m_busy.erase(folderId);
    if (m_contactsSink) m_contactsSink->OnNextPageToken(folderId, nextOffset);
  }
  if (m_contactsSink) m_contactsSink->OnRetrieveAllContacts(call.m_requestId, code, list, folderId);
}

void CQuroNWSWebService::TellContact(const Call& call) {
  ThirdPartyContactList list{.m_source = kNotificationServiceContacts};
  int32_t code = call.m_result;
  if (!code) {
    uint32_t error = 0;
    const Json::Value data = DataOf(call.m_responseBody, error);
    if (data.isObject()) {
      list.m_contacts.push_back(ReadContact(data));
    } else {
      code = Unreadable(call);
    }
  }
  if (m_contactsSink) m_contactsSink->OnContactChanged(call.m_requestId, code, list);
}

bool CQuroNWSWebService::NWS_GetContact(Text& id, const Text& contactId, const Text& action) {
  Draft draft = AskForContacts(kGet, g_NwsContactImpersonatedPath);
  draft.Needs(contactId).Query("contactID", Escaped(contactId));
  const bool isAwaited = action == "create" || action == "update";
  return Send(258, draft.Finish(), id, [this, isAwaited](const Call& call) {
    if (isAwaited) TellContact(call);
  });
}

bool CQuroNWSWebService::SendContact(int32_t typedId, Draft draft, const Json::Value& contact,
                                     Text& id) {
  return Send(typedId, draft.Json(contact).Finish(), id,
              [this](const Call& call) { TellContact(call); });
}

bool CQuroNWSWebService::NWS_CreateContact(Text& id, const ThirdPartyContact& contact) {
  Json::Value json;
  json["contactId"] = contact.m_id;
  json["folderId"] = contact.m_folderId;
  json["firstName"] = contact.m_firstName;
  json["lastName"] = contact.m_lastName;
  json["emailAddress1"] = contact.m_email;
  json["phoneNumbers"] = FirstPhone(contact);
  Draft draft = AskForContacts(kPost, g_NwsContactImpersonatedPath);
  draft.Needs(contact.m_firstName);
  return SendContact(259, std::move(draft), json, id);
}

bool CQuroNWSWebService::NWS_UpdateContact(Text& id, const ThirdPartyContact& contact) {
  Json::Value json;
  json["contactId"] = contact.m_id;
  json["folderId"] = contact.m_folderId;
  if (!contact.m_firstName.empty()) json["firstName"] = contact.m_firstName;
  if (!contact.m_lastName.empty()) json["lastName"] = contact.m_lastName;
  if (!contact.m_email.empty()) json["emailAddress1"] = contact.m_email;
  if (!contact.m_phones.empty()) json["phoneNumbers"] = FirstPhone(contact);
  return SendContact(260, AskForContacts(kPut, g_NwsContactImpersonatedPath), json, id);
}

bool CQuroNWSWebService::NWS_DeleteContact(Text& id, const Text& contactId) {
  Draft draft = AskForContacts(kDelete, g_NwsContactImpersonatedPath);
  draft.Needs(contactId).Query("contactID", Escaped(contactId));
  return Send(261, draft.Finish(), id, [](const Call&) {});
}
