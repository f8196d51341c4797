#include "biz/client_settings.h"

#include <response.pb.h>

#include "areas/biz/biz_row.h"

using namespace NV_webservice::httprequest;

namespace {

RequestPtr AskDeleteEvent(HubCore& core, const qDeleteHistoryEventRequestEntity& r) {
  Json::Value event;
  event["uid"] = r.m_uid;
  event["event_id"] = r.m_eventId;
  event["seqid"] = Json::Int64(r.m_seqId);
  return ToOwnDomain(core, kPost, r.m_domain, "history/event/delete").Json(event).Finish();
}

/// "pined_list" is how the server spells it.
RequestPtr AskTabs(HubCore& core, const qSetGlobalNavSimplificationTabsRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, "user/v2/navigation_customize")
      .Param("pined_list", r.m_pinnedList)
      .Param("unpin_list", r.m_unpinList)
      .Param("reset", TrueOrFalse(r.m_reset))
      .Param("modify_time", r.m_modifyTime)
      .Version()
      .Finish();
}

RequestPtr AskPush(HubCore& core, const qMobilePushNotificationRequestEntity& r) {
  Json::Value setting;
  setting["action"] = r.m_action;
  setting["value"] = TrueOrFalse(r.m_value);
  return ToWebServer(core, kPost, "user/api/setting/save").Needs(r.m_action).Json(setting).Finish();
}

/// The caller counts the methods in his own way.
HttpMethod MethodOf(const qCalendarAPIRequestEntity& r) {
  constexpr HttpMethod kMethods[] = {kGet, kPost, kPatch, kDelete, kPut};
  return r.m_method >= 0 && r.m_method < int32_t(std::size(kMethods)) ? kMethods[r.m_method]
                                                                      : kPost;
}
RequestPtr AskCalendar(HubCore& core, qCalendarAPIRequestEntity& r) {
  r.m_url = WithScheme(r.m_url);
  Draft draft = ToAnyDomain(core, MethodOf(r), r.m_url);
  for (const auto& [name, value] : r.m_headers) draft.HeaderIfSet(name, value);
  if (!r.m_bearerToken.IsEmpty()) draft.Bearer(r.m_bearerToken.Reveal());
  if (!r.m_body.empty() && r.m_method) draft.Body(r.m_body, HttpBodyType(r.m_bodyKind));
  RequestPtr request = draft.ReplyHeaders().ReplyOfAnySize().Finish();
  if (request && r.m_requestKey.empty()) r.m_requestKey = request->GetRequestID();
  return request;
}
void ReadCalendar(qCalendarAPIRequestEntity& r, Reply& reply) {
  CHttpRequest::HeaderMap headers;
  reply.Request().GetResponseHeaders(headers);
  r.m_responseHeaders.insert(headers.begin(), headers.end());
  r.m_responseBody = reply.Body();
  r.m_curlCode = reply.Request().GetCurlCode();
}

constexpr BizRow kRows[] = {
    Row<AskDeleteEvent>(BizOperation::DeleteHistoryEvent),
    Row<AskTabs, ReadResult<qSetGlobalNavSimplificationTabsRequestEntity>>(
        BizOperation::SetGlobalNavSimplificationTabs),
    Row<AskPush, ReadResult<qMobilePushNotificationRequestEntity>>(
        BizOperation::MobilePushNotification),
    Row<AskCalendar, ReadCalendar>(BizOperation::CalendarAPI, kReadsFailures),
};

}  // namespace

const std::span<const BizRow> g_settingCalls = kRows;
