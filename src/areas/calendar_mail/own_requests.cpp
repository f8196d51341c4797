#include "areas/calendar_mail/own_requests.h"

#include "areas/calendar_mail/calendar/service.h"
#include "areas/calendar_mail/mail/service.h"
#include "areas/calendar_mail/reply_parts.h"
#include "calendar_mail/contact_centre_requests.h"
#include "platform/json.h"
#include "requests/typed_row.h"

namespace {

using namespace NV_webservice::httprequest;
using Text = Welm::CStringT;

constexpr char kJsonType[] = "application/json";

// Watching calendars. Without a valid session nothing is sent.

RequestPtr Watch(HubCore& core, const CalendarStartStopWatchRequest& r, const char* path) {
  constexpr int32_t kNeverWatched = 2;
  const CQuroSessionMemo& session = core.session.GetMemo(kWebSessionMemo);
  const bool isValid = session.HasExpiry() && session.m_expiry >= Welm::Time::Now();
  Json::Value document;
  document["calendarType"] = r.m_calendarType;
  document["calendarIds"] = Welm::ArrayOf(r.m_watchCalendarIds);
  return Post(core.context, core.context.GetWebServerURL(), path)
      .RefuseIf(!isValid || r.m_calendarType == kNeverWatched || r.m_watchCalendarIds.empty())
      .Needs(session.m_value)
      .Header("qak", session.m_value.Reveal())
      .Json(document)
      .Policy()
      .NoCommonHeaders()
      .Finish();
}

RequestPtr CreateWatchStart(HubCore& core, CalendarStartStopWatchRequest& r) {
  return Watch(core, r, "nws/calendar/1.0/watch/start");
}
RequestPtr CreateWatchStop(HubCore& core, CalendarStartStopWatchRequest& r) {
  return Watch(core, r, "nws/calendar/1.0/watch/stop");
}

void ReadWatchReply(CalendarRequest& r, Reply& reply) {
  if (!reply.HasFailed() && r.m_result != 0) r.m_result = -1;
  KeepReply(r, reply);
}

// Help with writing mail.

RequestPtr Decorated(RequestPtr request, const MailAPIBaseRequest& r) {
  if (request) FollowWishes(*request, r);
  return request;
}

RequestPtr CreateSmartCompose(HubCore& core, MailRequest& r) {
  Draft draft = Post(core.context, core.context.GetUserAPIServerURL(core.useStoredServerURL),
                     "v1/email-compose-v2/invoke");
  if (r.m_setRequestFlag) draft.ReplyOfAnySize();
  RequestPtr request = draft.Needs(r.m_accessToken)
                           .Bearer(r.m_accessToken.Reveal())
                           .Header("Content-Type", kJsonType)
                           .Body(r.m_body, kNoContentType)
                           .ReplyHeaders()
                           .Gzip()
                           .NoCommonHeaders()
                           .Finish();
  if (request) request->SetUserAgent("(KHTML, like Gecko)");
  return Decorated(std::move(request), r);
}

/// The web server knows the user besides.
Draft ToWebServer(HubCore& core, HttpMethod method, const char* path) {
  const Text server = core.GetAccountServerURL();
  Draft draft(core.context, method, server, path, kTypedRequest);
  draft.ReplyHeaders().Gzip().EndsWithOwner();
  return draft;
}

RequestPtr CreateDisclaimerStatus(HubCore& core, MailRequest& r) {
  Draft draft = ToWebServer(core, kPost, "user/api/setting/save");
  return Decorated(draft.Needs(r.m_accessToken)
                       .Bearer(r.m_accessToken.Reveal())
                       .Header("Content-Type", kJsonType)
                       .Body(r.m_body, kNoContentType)
                       .Finish(),
                   r);
}

RequestPtr CreateSmartComposeSwitch(HubCore& core, MailSmartComposeRequest& r) {
  Draft draft = ToWebServer(core, kPost, "conf/request_email_compose");
  return Decorated(draft.Needs(r.m_accessToken)
                       .Needs(r.m_accountId)
                       .Needs(r.m_requesterId)
                       .Needs(r.m_requesterName)
                       .Bearer(r.m_accessToken.Reveal())
                       .Query("feature", "emailCompose")
                       .Query("accountId", AsGiven(r.m_accountId))
                       .Query("requesterId", AsGiven(r.m_requesterId))
                       .Query("requesterName", Escaped(r.m_requesterName))
                       .Version()
                       .Finish(),
                   r);
}

/// Only the token of the notification service goes there.
RequestPtr CreateMailProvider(HubCore& core, MailProviderRequest& r) {
  Draft draft = ToWebServer(core, kPut, "nws/calendar/1.0/user/calendar_type");
  return Decorated(draft.Needs(r.m_providerToken)
                       .Bearer(r.m_providerToken.Reveal())
                       .TrackingHeader()
                       .Header("Content-Type", kJsonType)
                       .Body(r.m_body, kNoContentType)
                       .Finish(),
                   r);
}

// Translations.

RequestPtr Translate(HubCore& core, const MailTranslationRequest& r, const char* path,
                     Json::Value document) {
  document["src"] = r.m_sourceLanguage;
  document["dst"] = r.m_targetLanguage;
  Draft draft = Post(core.context, core.context.GetMailServerURL(), path);
  draft.Query("app", "mail")
      .TrackingHeader()
      .Bearer(core.session.GetMemo(kWebSessionMemo).m_value.Reveal())
      .Header("Content-Type", "application/json; charset=UTF-8")
      .Header("X-Quro-App", "mail")
      .HeaderLine(r.m_session.empty() ? "X-Quro-Session;" : "X-Quro-Session: " + r.m_session)
      .Body(Welm::WriteJson(document), kNoContentType);
  if (r.m_flags & r.kRequestGzip) draft.Gzip();
  return Decorated(draft.EndsWithOwner().ReplyHeaders().NoCommonHeaders().Finish(), r);
}

RequestPtr CreateTranslation(HubCore& core, MailTranslationRequest& r) {
  return Translate(core, r, "api/1.0/text", Welm::ObjectOf({{"text", r.m_text}}));
}

RequestPtr CreateTranslations(HubCore& core, MailTranslationRequest& r) {
  Json::Value document;
  for (const auto& [number, text] : r.m_texts) {
    Text name;
    name.Format("%02d", number);
    document["texts"][name] = text;
  }
  return Translate(core, r, "api/1.0/texts", document);
}

// The contact centre.

Draft ToContactCentre(CNVWebServiceContext& context, HttpMethod method, const CCIRequest& r,
                      const char* path) {
  Draft draft(context, method, r.m_serviceUrl, path, kTypedRequest);
  draft.Needs(r.m_accessToken).Bearer(r.m_accessToken.Reveal()).ReplyHeaders().EndsWithOwner();
  return draft;
}

RequestPtr CreateSignOut(CNVWebServiceContext& context, CCIRequest& r) {
  return ToContactCentre(context, kGet, r, "v1/user/sign-out").Finish();
}

RequestPtr CreateCallAcceptance(CNVWebServiceContext& context, CCIRequest& r) {
  return ToContactCentre(context, kPost, r, "v1/call/transfer/acceptCall")
      .Header("x-qm-client-ts", std::to_string(Welm::Time::Now().ToTimeTInMS()))
      .Header("Content-Type", kJsonType)
      .Body(r.m_requestBody, kNoContentType)
      .Finish();
}

void ReadCCIReply(CCIRequest& r, Reply& reply) {
  r.m_replyRequestId = reply.Id();
  r.m_replyStatus = reply.Status();
  r.m_success = HasArrived(reply) && r.IsSuccessStatus(r.m_replyStatus);
  r.m_responseBody = TrimmedBody(reply);
  r.m_trackingId.clear();  // of an earlier request
  reply.Request().GetResponseHeader("x-qm-trackingid", r.m_trackingId);
}

constexpr TypedRow kRows[] = {
    Row<CreateWatchStart>(9802, FromReply<ReadWatchReply>),
    Row<CreateWatchStop>(9803, FromReply<ReadWatchReply>),
    Row<CreateSmartCompose>(12400, FromReply<ReadMailReply>),
    Row<CreateDisclaimerStatus>(12401, FromReply<ReadMailReply>),
    Row<CreateSmartComposeSwitch>(12402, FromReply<ReadMailReply>),
    Row<CreateMailProvider>(12403, FromReply<ReadMailReply>),
    Row<CreateTranslation>(12500, FromReply<ReadMailReply>),
    Row<CreateTranslations>(12501, FromReply<ReadMailReply>),
    Row<CreateSignOut>(14001, FromReply<ReadCCIReply>),
    Row<CreateCallAcceptance>(14002, FromReply<ReadCCIReply>),
};

}  // namespace

constinit const std::span<const TypedRow> g_ownRequests = kRows;
