#include "areas/calendar_mail/calendar/service.h"

#include "areas/calendar_mail/reply_parts.h"

using namespace NV_webservice::httprequest;

QuroCalendarWebService::QuroCalendarWebService(HubCore& core) : m_core(core) {
  for (const auto rows : {g_eventRows, g_calendarRows, g_bookingRows, g_calendarServiceRows}) {
    Add(rows, g_googleCalendars);
  }
  Add(g_graphRows, g_graphCalendars);
  Add(g_exchangeRows, g_exchangeCalendars);
  core.typedRequests.Add(9003, 9799, *this);
}

void QuroCalendarWebService::Add(std::span<const CalendarRow> rows,
                                 const CalendarProvider& provider) {
  for (const CalendarRow& row : rows) {
    if (row.code) m_kinds[row.code] = {&row, &provider};
    if (row.ownCode) m_kinds[row.ownCode] = {&row, &g_ownCalendars};
  }
}

RequestPtr QuroCalendarWebService::BuildRequest(BaseRequest& typed) {
  const auto kind = m_kinds.find(typed.m_typedRequestId);
  const auto* const r = dynamic_cast<const CalendarRequest*>(&typed);
  if (kind == m_kinds.end() || !r) return nullptr;
  const auto& [row, provider] = kind->second;

  Draft draft = provider->begin(m_core.context, *row, *r);
  row->write(draft, row->path, typed);
  RequestPtr request = draft.NoCommonHeaders().ReplyOfAnySize().Finish();
  return request && provider->addLogin(*request, *r) ? std::move(request) : nullptr;
}

void QuroCalendarWebService::ReadReply(BaseRequest& typed, Reply& reply) {
  auto& r = static_cast<CalendarRequest&>(typed);
  const auto& [row, provider] = m_kinds.at(r.m_typedRequestId);
  const int32_t status = reply.Status();
  const bool isGood =
      status == 200 || status == row->success || (status == 204 && row->method == kDelete);
  if (!reply.HasFailed()) r.m_result = isGood ? 0 : provider->judge(reply);
  KeepReply(r, reply);
}

void KeepReply(CalendarRequest& r, const Reply& reply) {
  const CHttpRequest& request = reply.Request();
  Welm::CStringT contentType;
  r.m_replyRequestId = request.GetRequestID();
  r.m_replyStatus = reply.Status();
  r.m_curlCode = request.GetCurlCode();
  r.m_responseBody = TrimmedBody(reply);
  r.m_responseHeaders.clear();  // of an earlier request
  if (request.GetResponseHeader("Content-Type", contentType)) {
    r.m_responseHeaders.push_back("Content-Type:" + contentType);
  }
}
