// Requests to calendars, whoever keeps them.
#pragma once

#include <map>

#include "areas/calendar_mail/calendar/calendar_row.h"
#include "core/hub_core.h"

struct CalendarProvider;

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
