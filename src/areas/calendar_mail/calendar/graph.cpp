// Microsoft Graph.
#include "areas/calendar_mail/calendar/calendar_row.h"

namespace {

using namespace calendar_rows;

/// Below the mailbox of the user, or of somebody else.
Draft& Mailbox(Draft& draft, const Welm::CStringT& userId) {
  return userId.empty() ? draft.Path("me") : draft.Path("users").Segment(Escaped(userId));
}

void WriteDeletion(Draft& draft, CalendarGraphEventRequest& r) {
  Mailbox(draft, r.m_userId);
  if (!r.m_calendarId.empty()) draft.Path("calendars").Segment(Escaped(r.m_calendarId));
  draft.Path("events").Segment(Escaped(r.m_eventId));
}

constexpr CalendarRow kRows[] = {
    Delete<WriteDeletion>(9006, 0, ""),
};

}  // namespace

constinit const std::span<const CalendarRow> g_graphRows = kRows;
