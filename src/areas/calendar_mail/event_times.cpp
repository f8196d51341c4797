#include "areas/calendar_mail/event_times.h"

Welm::CStringT FormatUTCTime(Welm::Time time, bool withMilliseconds) {
  if (time.IsNull()) return {};
  Welm::Time::Exploded t;
  time.Explode(false, t);
  Welm::CStringT text, rest = "Z";
  text.Format("%04d-%02d-%02dT%02d:%02d:%02d", t.year, t.month, t.day_of_month, t.hour, t.minute,
              t.second);
  if (withMilliseconds) rest.Format(".%03dZ", t.millisecond);
  return text + rest;
}

Period Today() {
  Welm::Time::Exploded now;
  Welm::Time::Now().Explode(true, now);
  now.hour = now.minute = now.second = now.millisecond = 0;
  const Welm::Time midnight = Welm::Time::FromExploded(true, now);
  return {midnight, midnight + Welm::TimeDelta::FromSeconds(24 * 60 * 60)};
}
