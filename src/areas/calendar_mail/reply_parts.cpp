#include "areas/calendar_mail/reply_parts.h"

#include "httprequest/header_lines.h"
#include "platform/numbers.h"

std::string_view TrimmedBody(const Reply& reply) {
  return NV_webservice::httprequest::Trimmed(reply.Body());
}

bool HasArrived(const Reply& reply) {
  return reply.Status() > 0 && reply.Request().GetCurlCode() == 0;
}

int32_t RetryAfter(const Reply& reply) {
  int32_t seconds = 0;
  Welm::CStringT text;
  if (reply.Status() / 100 == 4 && reply.Request().GetResponseHeader("Retry-After", text)) {
    Welm::StringToInt(text, seconds);
  }
  return seconds;
}
