// The user's calendars and mail. Hosts need only the records of include/calendar_mail/.
#pragma once

#include "areas/calendar_mail/calendar/service.h"
#include "areas/calendar_mail/mail/service.h"
#include "areas/calendar_mail/own_requests.h"

struct CalendarMail {
  explicit CalendarMail(HubCore& core) : calendars(core), mail(core) {
    core.typedRequests.Add(g_ownRequests);
    core.typedRequests.Add(g_genericRequests);
  }

  QuroCalendarWebService calendars;
  QuroMailWebService mail;
};
