#include "areas/calendar_mail/exchange_text.h"

using Text = Welm::CStringT;

namespace {

constexpr char kMessages[] = "http://schemas.microsoft.com/exchange/services/2006/messages";
constexpr char kTypes[] = "http://schemas.microsoft.com/exchange/services/2006/types";

const char* LanguageOf(const ExchangeVersion& server, bool knows2013) {
  if (server.major >= 15 && knows2013) return "Exchange2013";
  if (server.major >= 14) return "Exchange2010";
  return server.major >= 8 && server.minor > 0 ? "Exchange2007_SP1" : "";
}

constexpr std::string_view kMeetingFields[] = {
    "item:Subject",
    "item:Body",
    "calendar:Start",
    "calendar:End",
    "calendar:Organizer",
    "calendar:Location",
    "calendar:LegacyFreeBusyStatus",
    "item:Sensitivity",
    "calendar:IsAllDayEvent",
    "calendar:IsRecurring",
    "calendar:UID",
    "calendar:CalendarItemType",
    "calendar:IsCancelled",
};

Markup GetItem(const ExchangeVersion& server, const Markup& ids,
               std::vector<std::string_view> more) {
  more.insert(more.begin(), std::begin(kMeetingFields), std::end(kMeetingFields));
  if (server > ExchangeVersion{8, 0}) more.push_back("item:EffectiveRights");
  Markup fields;
  for (const std::string_view field : more) fields += Xml("<t:FieldURI FieldURI='$'/>", field);
  return Xml(
      "<GetItem xmlns='$'><ItemShape><t:BaseShape>IdOnly</t:BaseShape><t:BodyType>Text</t:BodyType>"
      "<t:AdditionalProperties>$$</t:AdditionalProperties></ItemShape>"
      "<ItemIds>$</ItemIds></GetItem>",
      kMessages, fields, BuildEwsExtendedProperties(), ids);
}

}  // namespace

Markup BuildEwsSoapHeader(const ExchangeVersion& server, const Text& impersonated, bool knows2013,
                          const Markup& more) {
  return Xml("<soap:Header>$$$</soap:Header>",
             XmlIfSet("<t:RequestServerVersion Version='$' />", LanguageOf(server, knows2013)),
             more,
             XmlIfSet("<t:ExchangeImpersonation><t:ConnectingSID><t:PrimarySmtpAddress>$"
                      "</t:PrimarySmtpAddress></t:ConnectingSID></t:ExchangeImpersonation>",
                      impersonated));
}

Draft& AddAnchorMailboxHeader(Draft& draft, const Text& impersonated, const Text& mailbox) {
  const Text& address = !impersonated.empty() || mailbox.Find("@") <= 0 ? impersonated : mailbox;
  return draft.HeaderIfSet("X-AnchorMailbox", address);
}

Text EwsMessage(const Markup& header, const Markup& operation) {
  return Xml("<?xml version='1.0' encoding='utf-8'?>"
             "<soap:Envelope xmlns:soap='http://schemas.xmlsoap.org/soap/envelope/' xmlns:t='$'"
             " xmlns:m='$'>$<soap:Body>$</soap:Body></soap:Envelope>",
             kTypes, kMessages, header, operation)
      .Text();
}

Markup EwsItemId(const Text& id, const Text& changeKey) {
  return Xml("<t:ItemId Id='$' ChangeKey='$'/>", id, changeKey);
}

Markup EwsSeriesOf(const Text& id, const Text& changeKey) {
  return Xml("<t:RecurringMasterItemId OccurrenceId='$' ChangeKey='$'/>", id, changeKey);
}

Markup EwsFindItem(const Text& start, const Text& end, const Text& mailbox, const Text& userName) {
  const Markup owner = mailbox.Find("@") >= 0 ? Xml("<t:EmailAddress>$</t:EmailAddress>", mailbox)
                                              : Xml("<t:Name>$</t:Name>", userName);
  return Xml(
      "<FindItem xmlns='$' Traversal='Shallow'><ItemShape><t:BaseShape>IdOnly</t:BaseShape>"
      "<t:AdditionalProperties><t:FieldURI FieldURI='calendar:CalendarItemType' />"
      "</t:AdditionalProperties></ItemShape>"
      "<CalendarView MaxEntriesReturned='500' StartDate='$' EndDate='$'/>"
      "<ParentFolderIds><t:DistinguishedFolderId Id='calendar'><t:Mailbox>$</t:Mailbox>"
      "</t:DistinguishedFolderId></ParentFolderIds></FindItem>",
      kMessages, start, end, owner);
}

Markup EwsGetItem(const ExchangeVersion& server, const Text& id, const Text& changeKey) {
  std::vector<std::string_view> more;
  if (server.major >= 15) more.push_back("calendar:IsOrganizer");
  return GetItem(server,
                 changeKey.empty() ? Xml("<t:ItemId Id='$'/>", id) : EwsItemId(id, changeKey),
                 std::move(more));
}

Markup EwsGetItems(const ExchangeVersion& server, const Markup& ids,
                   std::vector<std::string_view> more) {
  more.push_back("item:LastModifiedTime");
  return GetItem(server, ids, std::move(more));
}

Markup EwsDeleteItem(const Markup& id, const char* occurrences) {
  return Xml(
      "<DeleteItem xmlns='$' DeleteType='HardDelete' SendMeetingCancellations='SendOnlyToAll' "
      "AffectedTaskOccurrences='$'><ItemIds>$</ItemIds></DeleteItem>",
      kMessages, occurrences, id);
}
