// Whole items of a calendar.
#include <algorithm>

#include "areas/calendar_mail/providers/exchange/client.h"
#include "areas/calendar_mail/providers/exchange/soap_reply.h"

using Text = Welm::CStringT;

int32_t CodeOfCalendar(const Reply& reply, bool tellsRefusal) {
  constexpr int32_t kRefused = 5031;
  if (tellsRefusal && reply.Status() == kUnauthorizedStatus) return kRefused;
  if (reply.HasFailed() || reply.Status() == 0) return ResultCode::kNoReply;
  return reply.Body().empty() ? CodeOfTransfer(reply) : 0;
}

int32_t ItemTypeNamed(const Text& name) {
  constexpr std::string_view kNames[] = {"Single", "RecurringMaster", "Occurrence", "Exception"};
  const auto* const found = std::ranges::find(kNames, std::string_view(name));
  return found == std::end(kNames) ? kOtherItem : int32_t(found - kNames) + kSingleItem;
}

namespace {

struct TextRow {
  const char* path;
  Text CalendarEventItem::*text;
};

/// Those that are read before it is known whether the item has been cancelled.
constexpr TextRow kTexts[] = {
    {"t:Subject", &CalendarEventItem::m_subject},
    {"t:Sensitivity", &CalendarEventItem::m_sensitivityText},
    {"t:Location", &CalendarEventItem::m_location},
    {"t:Start", &CalendarEventItem::m_start},
    {"t:End", &CalendarEventItem::m_end},
    {"t:LegacyFreeBusyStatus", &CalendarEventItem::m_freeBusyStatus},
    {"t:Organizer/t:Mailbox/t:Name", &CalendarEventItem::m_organizerName},
    {"t:Organizer/t:Mailbox/t:EmailAddress", &CalendarEventItem::m_organizerEmail},
};
constexpr TextRow kMoreTexts[] = {
    {"t:UID", &CalendarEventItem::m_uid},
    {"t:OriginalStart", &CalendarEventItem::m_originalStart},
    {"t:LastModifiedTime", &CalendarEventItem::m_lastModified},
};

void ReadTexts(const XmlElement* item, std::span<const TextRow> rows, CalendarEventItem& event) {
  for (const TextRow& row : rows) {
    const Text text = TextOf(Find(item, row.path));
    if (!text.empty()) event.*row.text = text;
  }
}

/// One that begins with an element of its own stays markup, by which the host knows it.
Text BodyOf(const XmlElement* body) {
  if (!body || body->GetText()) return TextOf(body);
  tinyxml2::XMLPrinter printer(nullptr, true);
  body->Accept(&printer);
  return printer.CStr();
}

bool IsTrue(const XmlElement* item, const char* name) {
  return TextOf(Find(item, name)) == "true";
}

/// False for a cancelled one, of which only the beginning is read.
bool ReadItem(const XmlElement* item, CalendarEventItem& event) {
  event.m_itemId = AttributeOf(Find(item, "t:ItemId"), "Id");
  event.m_changeKey = AttributeOf(Find(item, "t:ItemId"), "ChangeKey");
  ReadTexts(item, kTexts, event);
  event.m_body = BodyOf(Find(item, "t:Body"));
  event.m_isOutOfOffice = !event.m_freeBusyStatus.CompareNoCase("OOF");
  for (const char* const right : {"CreateAssociated", "CreateContents", "CreateHierarchy", "Delete",
                                  "Modify", "Read", "ViewPrivateItems"}) {
    if (IsTrue(item, ("t:EffectiveRights/t:" + Text(right)).c_str())) {
      event.m_effectiveRights.insert(right);
    }
  }
  if (IsTrue(item, "t:IsCancelled")) return false;

  ReadTexts(item, kMoreTexts, event);
  event.m_isAllDay = IsTrue(item, "t:IsAllDayEvent");
  event.m_itemType = ItemTypeNamed(TextOf(Find(item, "t:CalendarItemType")));
  event.m_isOrganizerKnown = Find(item, "t:IsOrganizer");
  event.m_isOrganizer = IsTrue(item, "t:IsOrganizer");
  for (const XmlElement* property : FindAll(item, "t:ExtendedProperty")) {
    const Text name = AttributeOf(Find(property, "t:ExtendedFieldURI"), "PropertyName");
    const Text value = TextOf(Find(property, "t:Value"));
    if (!value.empty()) ReadEventProperty(name, value, event);
  }
  return true;
}

/// Some servers leave links between brackets in the text of a body, which no XML can hold.
Text NeutralizeLinkBrackets(Text text) {
  size_t close = 0;
  for (size_t open = text.find('<'); open != text.npos; open = text.find('<', close)) {
    close = text.find('>', open);
    if (close == text.npos) break;
    for (const std::string_view link : {"http:/", "https:/", "mailto:"}) {
      if (!Text(text.substr(open + 1, link.size())).CompareNoCase(link.data())) {
        text[open] = text[close] = ' ';
      }
    }
  }
  return text;
}

}  // namespace

bool CQuroExchangeWebService::EWS_GetItem(const Text& itemId, const Text& changeKey, Text& id,
                                          const Text& mailbox, const Text& email, const Text& tag) {
  const Markup header = BuildEwsSoapHeader(m_server, mailbox, true);
  const auto read = [this, tag](Reply& reply) {
    constexpr int32_t kNoSuchItem = 5035;
    CalendarEventItem event;
    int32_t code = CodeOfCalendar(reply);
    if (!code) {
      const SoapReply soap(NeutralizeLinkBrackets(Text(reply.Body())));
      const XmlElement* const answer = soap.Answer("GetItem");
      const XmlElement* const item = Find(answer, "m:Items/t:CalendarItem");
      if (TextOf(Find(answer, "m:ResponseCode")) == "ErrorItemNotFound") {
        code = kNoSuchItem;
      } else if (!item || !ReadItem(item, event)) {
        code = ResultCode::kIncomplete;
      }
    }
    if (m_sink) m_sink->OnGetItem(reply.Id(), code, event, tag);
  };
  return SendMessage(184, {mailbox, email}, EwsGetItem(m_server, itemId, changeKey), id, read,
                     header);
}

bool CQuroExchangeWebService::EWS_GetItems(const Events& items, Text& id, const Text& mailbox,
                                           const Text& email, const Events& occurrences) {
  Markup ids;
  for (const CalendarEventItem& item : items) ids += EwsItemId(item.m_itemId, item.m_changeKey);
  for (const CalendarEventItem& occurrence : occurrences) {
    ids += EwsSeriesOf(occurrence.m_itemId, occurrence.m_changeKey);
  }
  const Markup get = EwsGetItems(m_server, ids, {"calendar:OriginalStart"});
  return SendMessage(185, {mailbox, email}, get, id, [this](Reply& reply) {
    Events events, masters;
    int32_t code = CodeOfCalendar(reply, kTellsRefusal);
    if (!code) {
      const SoapReply soap(NeutralizeLinkBrackets(Text(reply.Body())));
      const XmlElement* const answers = soap.Answers("GetItem");
      if (!answers) code = ResultCode::kIncomplete;
      for (const XmlElement* answer : FindAll(answers, "m:GetItemResponseMessage")) {
        const XmlElement* const item = Find(answer, "m:Items/t:CalendarItem");
        CalendarEventItem event;
        if (!item || !ReadItem(item, event)) continue;
        (event.m_itemType == kRecurringMaster ? masters : events).push_back(std::move(event));
      }
    }
    if (m_sink) m_sink->OnGetItems(reply.Id(), code, events, masters);
  });
}
