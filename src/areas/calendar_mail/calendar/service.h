// Requests to calendars, whoever keeps them.
#pragma once

#include <map>

#include "areas/calendar_mail/calendar/calendar_row.h"
#include "core/hub_core.h"

/// What all requests to one provider of calendars have in common.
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

class QuroCalendarWebService : public TypedRequestService {
 public:
  explicit QuroCalendarWebService(HubCore& core);

  RequestPtr BuildRequest(BaseRequest& typed) override;
  void ReadReply(BaseRequest& typed, Reply& reply) override;

 private:
  struct Kind {
    const CalendarRow* row;
    const CalendarProvider* provider;
  };
  void Add(std::span<const CalendarRow> rows, const CalendarProvider& provider);

  HubCore& m_core;
  std::map<int32_t, Kind> m_kinds;  // by their codes
};

/// Copies the reply into the record. The result is judged elsewhere.
void KeepReply(CalendarRequest& r, const Reply& reply);
