// The user's calendars and mail. Hosts need only the records of include/calendar_mail/.
#pragma once

#include "areas/calendar_mail/calendar/service.h"
#include "areas/calendar_mail/mail/service.h"

struct CalendarMail {
  explicit CalendarMail(HubCore& core) : calendars(core), mail(core) {}

  QuroCalendarWebService calendars;
  QuroMailWebService mail;
};
