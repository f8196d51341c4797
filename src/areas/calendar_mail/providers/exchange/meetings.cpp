// The meetings of a calendar: today's, and changes of them.
#include "areas/calendar_mail/event_times.h"
#include "areas/calendar_mail/providers/exchange/client.h"
#include "areas/calendar_mail/providers/exchange/soap_reply.h"

using namespace NV_webservice::httprequest;
using Text = Welm::CStringT;

namespace {

constexpr int32_t kFindItems = 183;

}  // namespace

/// What the server understands and for whom it is asked stand in the header, `whose` also in an
/// own one, so that the right server answers.
bool CQuroExchangeWebService::SendMessage(int32_t type, const Whose& whose, const Markup& operation,
                                          Text& id, ReplyReader read, Markup header) {
  if (header.Text().empty()) header = BuildEwsSoapHeader(m_server, whose.mailbox);
  Draft draft = Post(m_core.context, m_account.ewsUrl, "", type);
  AddAnchorMailboxHeader(draft, whose.mailbox, whose.email)
      .Policy(ExchangePolicy())
      .Body(EwsMessage(header, operation), kXml);
  if (type == kFindItems) draft.ReplyHeaders();
  return Send(std::move(draft), id, std::move(read));
}

// Today's meetings.

namespace {

CalendarEventItem ReadFoundItem(const XmlElement* item) {
  CalendarEventItem event;
  event.m_itemId = AttributeOf(Find(item, "t:ItemId"), "Id");
  event.m_changeKey = AttributeOf(Find(item, "t:ItemId"), "ChangeKey");
  event.m_subject = TextOf(Find(item, "t:Subject"));
  event.m_start = TextOf(Find(item, "t:Start"));
  event.m_end = TextOf(Find(item, "t:End"));
  event.m_organizerName = TextOf(Find(item, "t:Organizer/t:Mailbox/t:Name"));
  event.m_itemType = ItemTypeNamed(TextOf(Find(item, "t:CalendarItemType")));
  return event;
}

int32_t ReadFoundItems(const SoapReply& soap, std::vector<CalendarEventItem>& events) {
  struct KnownError {
    const char* name;
    int32_t code;
  };
  constexpr KnownError kErrors[] = {
      {"ErrorFolderNotFound", 5032},
      {"ErrorNonExistentMailbox", 5034},
      {"a:ErrorNonExistentMailbox", 5034},
      {"a:ErrorImpersonateUserDenied", 5033},
  };
  const XmlElement* const answer = soap.Answer("FindItem");
  const Text result = TextOf(answer ? Find(answer, "m:ResponseCode")  //
                                    : Find(soap.Fault(), "faultcode"));
  for (const KnownError& error : kErrors) {
    if (result == error.name) return error.code;
  }
  const XmlElement* const items = Find(answer, "m:RootFolder/t:Items");
  if (result.empty() || !items) return ResultCode::kIncomplete;
  for (const XmlElement* item : FindAll(items, "t:CalendarItem")) {
    events.push_back(ReadFoundItem(item));
  }
  return 0;
}

/// Servers of one generation understand the same language.
int GenerationOf(const ExchangeVersion& server) {
  if (server.major >= 14) return 2;
  return server.major >= 8 && server.minor > 0;
}

}  // namespace

bool CQuroExchangeWebService::EWS_FindItem(const Text& email, Text& id, const Text& mailbox) {
  const Period today = Today();
  const Markup find =
      EwsFindItem(FormatUTCTime(today.begin), FormatUTCTime(today.end), email, m_account.userName);
  const auto read = [this, account = m_accountNumber](Reply& reply) {
    constexpr int32_t kAskAgain = 5030;
    Events events;
    int32_t code = CodeOfCalendar(reply, kTellsRefusal);
    if (!code) {
      const SoapReply soap(reply.Body());
      const bool isNewer = account == m_accountNumber && Learn(soap.ServerVersion());
      code = isNewer ? kAskAgain : ReadFoundItems(soap, events);
    }
    if (m_sink) m_sink->OnFindItem(reply.Id(), code, events);
  };
  return SendMessage(kFindItems, {mailbox, email}, find, id, read);
}

/// True when the server understands more than it was asked for.
bool CQuroExchangeWebService::Learn(const ExchangeVersion& server) {
  const bool isNewer = GenerationOf(server) > GenerationOf(m_server);
  if (isNewer || m_server.major == 0) m_server = server;
  if (GenerationOf(server) == 2 && !m_timeZone.isSettled && m_timeZone.request.empty()) {
    AskForTimeZone();
  }
  return isNewer;
}

void CQuroExchangeWebService::AskForTimeZone() {
  m_timeZone.id = Welm::GetCurrentTimeZone_DisplayName();
  const Markup ask =
      Xml("<m:GetServerTimeZones ReturnFullTimeZoneData='false'><m:Ids><t:Id>$</t:Id></m:Ids>"
          "</m:GetServerTimeZones>",
          m_timeZone.id);
  const Markup header = BuildEwsSoapHeader({14, 0}, {});
  const auto read = [this](Reply& reply) {
    if (reply.Id() != m_timeZone.request) return;  // for another account
    m_timeZone.request.clear();
    if (reply.HasFailed()) return;
    const SoapReply soap(reply.Body());
    const bool isKnown =
        Find(soap.Answer("GetServerTimeZones"), "m:TimeZoneDefinitions/t:TimeZoneDefinition");
    if (!isKnown) m_timeZone.id.clear();
    m_timeZone.isSettled = true;
  };
  if (!SendMessage(189, {{}, {}}, ask, m_timeZone.request, read, header)) {
    m_timeZone.request.clear();
  }
}

bool CQuroExchangeWebService::EWS_GetFolderProperties(const Text& ownerEmail, const Text& mailbox,
                                                      Text& id) {
  if (!mailbox.empty()) return false;
  const Markup get =
      Xml("<m:GetFolder><m:FolderShape><t:BaseShape>AllProperties</t:BaseShape></m:FolderShape>"
          "<m:FolderIds><t:DistinguishedFolderId Id='calendar'><t:Mailbox><t:EmailAddress>$"
          "</t:EmailAddress></t:Mailbox></t:DistinguishedFolderId></m:FolderIds></m:GetFolder>",
          ownerEmail);
  return SendMessage(196, {mailbox, ownerEmail}, get, id, [this](Reply& reply) {
    int32_t code = CodeOfCalendar(reply, kTellsRefusal);
    bool hasFullRights = false;
    if (!code) {
      const SoapReply soap(reply.Body());
      const XmlElement* const answer = soap.Answer("GetFolder");
      const XmlElement* const rights = Find(answer, "m:Folders/t:CalendarFolder/t:EffectiveRights");
      code = Find(answer, "m:ResponseCode") && rights ? 0 : ResultCode::kIncomplete;
      hasFullRights = !code;
      for (const char* const right : {"t:CreateAssociated", "t:CreateContents", "t:CreateHierarchy",
                                      "t:Delete", "t:Modify", "t:Read"}) {
        hasFullRights &= TextOf(Find(rights, right)) == "true";
      }
    }
    if (m_sink) m_sink->OnGetFolderProperties(reply.Id(), code, hasFullRights);
  });
}

// Changes.

namespace {

Markup PropertyField(const Text& name) {
  return Xml(
      "<t:ExtendedFieldURI DistinguishedPropertySetId='PublicStrings' PropertyName='$' "
      "PropertyType='String' />",
      name);
}

Markup Property(const Text& name, const Text& value) {
  return Xml("<t:ExtendedProperty>$<t:Value>$</t:Value></t:ExtendedProperty>", PropertyField(name),
             value);
}

Markup PropertyIfSet(const Text& name, const Text& value) {
  return value.empty() ? Markup() : Property(name, value);
}

Markup SetField(const Markup& field, const Markup& value) {
  return Xml("<t:SetItemField>$<t:CalendarItem>$</t:CalendarItem></t:SetItemField>", field, value);
}

Markup SetField(const char* field, const Markup& value) {
  return SetField(Xml("<t:FieldURI FieldURI='$'/>", field), value);
}

Markup Update(const Markup& changes) {
  return Xml(
      "<m:UpdateItem MessageDisposition='SaveOnly' ConflictResolution='AlwaysOverwrite' "
      "SendMeetingInvitationsOrCancellations='SendToAllAndSaveCopy'><m:ItemChanges>$"
      "</m:ItemChanges></m:UpdateItem>",
      changes);
}

Markup ItemChange(const Markup& item, const Markup& updates) {
  return Xml("<t:ItemChange>$<t:Updates>$</t:Updates></t:ItemChange>", item, updates);
}

Markup Invitation(const Text& address) {
  return XmlIfSet(
      "<t:Attendee><t:Mailbox><t:EmailAddress>$</t:EmailAddress></t:Mailbox>"
      "</t:Attendee>",
      address);
}

Markup CalendarOf(const Text& owner) {
  const bool isAddress = owner.Find("@") >= 0;
  return XmlIfSet(isAddress ? "<m:SavedItemFolderId><t:DistinguishedFolderId Id='calendar'>"
                              "<t:Mailbox><t:EmailAddress>$</t:EmailAddress></t:Mailbox>"
                              "</t:DistinguishedFolderId></m:SavedItemFolderId>"
                            : "<m:SavedItemFolderId><t:DistinguishedFolderId Id='calendar'>"
                              "<t:Mailbox><t:Name>$</t:Name></t:Mailbox>"
                              "</t:DistinguishedFolderId></m:SavedItemFolderId>",
                  owner);
}

/// What became of one item.
ExchangeItemChange ReadChange(const XmlElement* answer) {
  if (AttributeOf(answer, "ResponseClass") != "Success") return {ResultCode::kIncomplete};
  const XmlElement* const id = Find(answer, "m:Items/t:CalendarItem/t:ItemId");
  return {0, AttributeOf(id, "Id"), AttributeOf(id, "ChangeKey")};
}

ExchangeItemChange ReadOnlyChange(const Reply& reply, const char* operation) {
  if (const int32_t code = CodeOfCalendar(reply)) return {code};
  return ReadChange(SoapReply(reply.Body()).Answer(operation));
}

}  // namespace

bool CQuroExchangeWebService::EWS_CreateItem(const NewMeeting& m, const Text& email, Text& id,
                                             const Text& mailbox, const Text& owner) {
  if (m.start.IsNull() || m.end.IsNull()) return false;
  Markup attendees = Invitation(email), properties;
  for (const Text& address : m.attendees) attendees += Invitation(address);
  properties += PropertyIfSet("QURO_CheckInStatus", m.checkIn ? "1" : "");
  properties += PropertyIfSet("EVENT-USER-ID", m.eventUserId);
  properties += PropertyIfSet("QURO_EventOptions", m.eventUserId.empty() ? "" : "512");
  properties += PropertyIfSet("QURO_ConferenceNumber", m.conferenceNumber);
  properties += PropertyIfSet("QURO_ConferencePassword", m.conferencePassword);

  // Exchange wants the members in this order.
  const Markup create =
      Xml("<m:CreateItem SendMeetingInvitations='SendToAllAndSaveCopy'>$<m:Items><t:CalendarItem>"
          "<t:Subject>$</t:Subject><t:Body BodyType='Text'>$</t:Body><t:ReminderIsSet>true"
          "</t:ReminderIsSet><t:ReminderMinutesBeforeStart>15</t:ReminderMinutesBeforeStart>$"
          "<t:Start>$</t:Start><t:End>$</t:End>$<t:RequiredAttendees>$</t:RequiredAttendees>"
          "</t:CalendarItem></m:Items></m:CreateItem>",
          mailbox.empty() ? CalendarOf(owner) : Markup(), m.subject, m.body, properties,
          FormatUTCTime(m.start), FormatUTCTime(m.end),
          XmlIfSet("<t:Location>$</t:Location>", m.location), attendees);

  const bool isZoneKnown = m_timeZone.isSettled && m_server.major >= 14;
  const Markup zone =
      XmlIfSet("<t:TimeZoneContext><t:TimeZoneDefinition Id='$' /></t:TimeZoneContext>",
               isZoneKnown ? m_timeZone.id : Text());
  const Markup header = BuildEwsSoapHeader(m_server, mailbox, false, zone);
  const auto read = [this](Reply& reply) {
    const auto [code, item, key] = ReadOnlyChange(reply, "CreateItem");
    if (m_sink) m_sink->OnCreateItem(reply.Id(), code, item, key);
  };
  return SendMessage(186, {mailbox, email}, create, id, read, header);
}

bool CQuroExchangeWebService::EWS_UpdateItem(const Text& itemId, const Text& changeKey,
                                             const MeetingChange& change, Text& id,
                                             const Text& mailbox, const Text& email) {
  Markup updates;
  if (change.start) {
    updates +=
        SetField("calendar:Start", Xml("<t:Start>$</t:Start>", FormatUTCTime(*change.start)));
  }
  if (change.end) {
    updates += SetField("calendar:End", Xml("<t:End>$</t:End>", FormatUTCTime(*change.end)));
  }
  if (change.isAllDay) {
    updates += SetField("calendar:IsAllDayEvent", Xml("<t:IsAllDayEvent>$</t:IsAllDayEvent>",
                                                      *change.isAllDay ? "true" : "false"));
  }
  if (!change.propertyName.empty()) {
    updates += Xml("<t:SetItemField>$<t:Message>$</t:Message></t:SetItemField>",
                   PropertyField(change.propertyName),
                   Property(change.propertyName, change.propertyValue));
  }
  const bool isOfSeries = change.propertyName == "QURO_AbsentTimesForRecurringMeeting";
  const Markup item = isOfSeries ? EwsSeriesOf(itemId, changeKey) : EwsItemId(itemId, changeKey);
  return SendMessage(190, {mailbox, email}, Update(ItemChange(item, updates)), id,
                     [this](Reply& reply) {
                       const auto [code, newId, newKey] = ReadOnlyChange(reply, "UpdateItem");
                       if (m_sink) m_sink->OnUpdateItem(reply.Id(), code, newId, newKey);
                     });
}

bool CQuroExchangeWebService::EWS_UpdateItems(const Events& items, const Text& mailbox, Text& id,
                                              const Text& email) {
  Markup changes;
  for (const CalendarEventItem& e : items) {
    Markup updates;
    const auto set = [&updates](const char* field, const char* pattern, const Text& text) {
      if (!text.empty()) updates += SetField(field, Xml(pattern, text));
    };
    const auto setProperty = [&updates](const char* name, const Text& value) {
      if (!value.empty()) updates += SetField(PropertyField(name), Property(name, value));
    };
    set("item:Subject", "<t:Subject>$</t:Subject>", e.m_subject);
    set("item:Body", "<t:Body BodyType='Text'>$</t:Body>", e.m_body);
    set("calendar:Location", "<t:Location>$</t:Location>", e.m_location);
    setProperty("QURO_CheckInStatus", e.m_checkInStatusText);
    setProperty("QURO_AbsentTimesForRecurringMeeting", e.m_absentTimes);
    changes += ItemChange(e.m_absentTimes.empty() ? EwsItemId(e.m_itemId, e.m_changeKey)
                                                  : EwsSeriesOf(e.m_itemId, e.m_changeKey),
                          updates);
  }
  return SendMessage(191, {mailbox, email}, Update(changes), id, [this](Reply& reply) {
    std::vector<ExchangeItemChange> changed;
    int32_t code = CodeOfCalendar(reply);
    if (!code) {
      const SoapReply soap(reply.Body());
      const XmlElement* const answers = soap.Answers("UpdateItem");
      if (!answers) code = ResultCode::kIncomplete;
      for (const XmlElement* answer : FindAll(answers, "m:UpdateItemResponseMessage")) {
        const ExchangeItemChange change = ReadChange(answer);
        if (!change.m_itemId.empty()) changed.push_back(change);
      }
    }
    if (m_sink) m_sink->OnUpdateItems(reply.Id(), code, changed);
  });
}

// Deletions and refusals.

bool CQuroExchangeWebService::EWS_DeleteItem(const Text& itemId, const Text& changeKey, Text& id,
                                             const Text& mailbox, const Text& email) {
  return EWS_DeleteRecurringItem(itemId, changeKey, id, mailbox, email, false);
}

/// Named by its master, a series would go with all of its meetings: the last word only limits
/// tasks.
bool CQuroExchangeWebService::EWS_DeleteRecurringItem(const Text& itemId, const Text& changeKey,
                                                      Text& id, const Text& mailbox,
                                                      const Text& email, bool wholeSeries) {
  const Markup deletion = EwsDeleteItem(EwsItemId(itemId, changeKey),
                                        wholeSeries ? "AllOccurrences" : "SpecifiedOccurrenceOnly");
  return SendMessage(187, {mailbox, email}, deletion, id, [this](Reply& reply) {
    const int32_t code = ReadOnlyChange(reply, "DeleteItem").m_result;
    if (m_sink) m_sink->OnDeleteItem(reply.Id(), code);
  });
}

/// Some hosts have escaped the HTML of their message already, others have not.
bool CQuroExchangeWebService::EWS_DeclineItem(const Text& itemId, const Text& changeKey, Text& id,
                                              const Text& mailbox, const Text& email,
                                              const Text& message) {
  const Markup decline = Xml(
      "<m:CreateItem MessageDisposition='SendOnly'><m:Items><t:DeclineItem><t:Sensitivity>Private"
      "</t:Sensitivity>$<t:ReferenceItemId Id='$' ChangeKey='$' /></t:DeclineItem></m:Items>"
      "</m:CreateItem>",
      XmlIfSet("<t:Body BodyType='HTML'>$</t:Body>", Unescape(message)), itemId, changeKey);
  return SendMessage(198, {mailbox, email}, decline, id, [this](Reply& reply) {
    const int32_t code = ReadOnlyChange(reply, "CreateItem").m_result;
    if (m_sink) m_sink->OnDeclineItem(reply.Id(), code);
  });
}
