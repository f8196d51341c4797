// What all requests to one provider of calendars have in common.
#pragma once

#include "areas/calendar_mail/calendar/calendar_row.h"
#include "core/reply.h"

struct CalendarProvider {
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;

  /// Where the path of a row begins.
  Draft (*begin)(CNVWebServiceContext& context, const CalendarRow& row, const CalendarRequest& r);
  /// False refuses the request.
  bool (*addLogin)(CHttpRequest& request, const CalendarRequest& r);
  /// The result of a reply that is no success.
  int32_t (*judge)(Reply& reply);
};

extern const CalendarProvider g_googleCalendars, g_ownCalendars, g_graphCalendars,
    g_exchangeCalendars;
