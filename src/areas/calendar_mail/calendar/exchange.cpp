// Exchange.
#include "areas/calendar_mail/calendar/calendar_row.h"
#include "areas/calendar_mail/exchange_text.h"

namespace {

using namespace calendar_rows;

ExchangeVersion ServerOf(const CalendarExchangeRequest& r) {
  return {r.m_serverMajorVersion, r.m_serverMinorVersion};
}

void WriteMessage(Draft& draft, const CalendarExchangeRequest& r, const Markup& operation) {
  const Markup header = BuildEwsSoapHeader(ServerOf(r), r.m_impersonatedAddress);
  AddAnchorMailboxHeader(draft, r.m_impersonatedAddress, r.m_mailboxAddress)
      .Body(EwsMessage(header, operation), kXml);
}

void WriteFindItem(Draft& draft, CalendarExchangeFindRequest& r) {
  draft.Needs(r.m_startDate).Needs(r.m_endDate);
  WriteMessage(draft, r, EwsFindItem(r.m_startDate, r.m_endDate, r.m_mailboxAddress, r.m_userName));
}

void WriteGetItems(Draft& draft, CalendarExchangeItemsRequest& r) {
  draft.RefuseIf(r.m_items.empty()).Needs(r.m_guardText);
  Markup ids;
  for (const CalendarEventItem& item : r.m_items) ids += EwsItemId(item.m_itemId, item.m_changeKey);
  WriteMessage(draft, r, EwsGetItems(ServerOf(r), ids));
}

void WriteGetItem(Draft& draft, CalendarExchangeItemRequest& r) {
  draft.Needs(r.m_itemId);
  WriteMessage(draft, r, EwsGetItem(ServerOf(r), r.m_itemId, r.m_changeKey));
}

void WriteDeleteItem(Draft& draft, CalendarExchangeItemRequest& r) {
  draft.Needs(r.m_itemId);
  WriteMessage(draft, r, EwsDeleteItem(EwsItemId(r.m_itemId, r.m_changeKey)));
}

constexpr CalendarRow kRows[] = {
    Post<WriteFindItem>(9202, 0, ""),
    Post<WriteGetItems>(9203, 0, ""),
    Post<WriteGetItem>(9204, 0, ""),
    Post<WriteDeleteItem>(9205, 0, ""),
};

}  // namespace

constinit const std::span<const CalendarRow> g_exchangeRows = kRows;
