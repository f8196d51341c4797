#include "areas/calendar_mail/providers/graph/event_query.h"

#include "areas/calendar_mail/event_properties.h"

using Text = Welm::CStringT;

namespace {

const Text& Expansion() {
  static const Text text = ExpandGraphProperties(
      {"QURO_CheckInStatus", "EVENT-USER-ID", "QURO_AbsentTimesForRecurringMeeting",
       "QURO_ConferenceNumber", "QURO_ConferencePassword"});
  return text;
}

}  // namespace

Draft& AddEventQuery(Draft& draft, bool withAttachments) {
  Text expansion = Expansion();
  if (withAttachments) expansion += Escaped(",attachments($select=id,name,size)").text;
  return draft.Query("$select", "*").Query("$expand", AsGiven(expansion));
}

const Text& EventQuery() {
  static const Text query = "?$select=*&$expand=" + Expansion();
  return query;
}
