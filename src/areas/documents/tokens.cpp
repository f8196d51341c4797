// The two tokens for whiteboards: the user's, and that of the meeting. Each is renewed before it
// ends, with the tick.
#include "areas/documents/service.h"
#include "platform/json.h"
#include "platform/log.h"

using namespace NV_webservice::httprequest;

namespace {

constexpr int64_t kRenewalMarginMs = 180'000;

int64_t AgeInMs(const WBTokenContext& context) {
  return (Welm::Time::Uptime() - context.obtainedAt).InMilliseconds();
}

}  // namespace

bool CQuroCloudDocumentService::IsValid(const WBTokenContext& context) {
  return !context.token.IsEmpty() && AgeInMs(context) <= context.validityMs;
}

/// After a failure only when the network has come back since.
bool CQuroCloudDocumentService::NeedsTokenRefresh(const WBTokenContext& context) {
  const bool mayBeAsked = context.status || context.askedAt == decltype(context.askedAt)();
  return context.refreshOn && context.req_id.empty() && mayBeAsked &&
         context.validityMs > kRenewalMarginMs &&
         context.validityMs - AgeInMs(context) < kRenewalMarginMs;
}

/// The switch stays as it is.
void CQuroCloudDocumentService::ResetTokenContext(WBTokenContext& context) {
  context.askedAt = {};
  context.req_id.clear();
  context.token.Clear();
  context.status = false;
  context.validityMs = 0;
}

int32_t CQuroCloudDocumentService::TurnOnOff(bool inMeeting, int32_t on) {
  if (!IsReady()) return 0;
  Welm::Log(Welm::LogLevel::Info,
            inMeeting ? "TurnConfWBKRefreshmentOnOff" : "TurnWBTokenRefreshmentOnOff",
            ", bOn = ", on);
  WBTokenContext& context = TokenOf(inMeeting);
  if (context.refreshOn == (on != 0)) return 1;
  context.refreshOn = on != 0;
  Text id;
  if (on) {
    Refresh(inMeeting, 0, id);
  } else {
    ResetTokenContext(context);
  }
  return 0;
}

int32_t CQuroCloudDocumentService::Refresh(bool inMeeting, int32_t force, Text& id) {
  WBTokenContext& context = TokenOf(inMeeting);
  Welm::Log(Welm::LogLevel::Info, inMeeting ? "RefreshConfWBK" : "RefreshWBToken",
            ", bForce = ", force, inMeeting ? ", m_confWbkCtx" : ", m_wbkCtx",
            ".req_id.c_str() = ", context.req_id);
  const bool mayReplace = inMeeting && force;
  if (!context.req_id.empty() && !mayReplace) return 0;
  if (!force && IsValid(context)) return 0;
  if (!context.refreshOn) return 1;
  const int32_t isSent = DoRequestWBToken(inMeeting);
  id = context.req_id;
  return isSent;
}

int32_t CQuroCloudDocumentService::DoRequestWBToken(bool inMeeting) {
  constexpr int64_t kLeastSeconds = 2;
  const CQuroSessionMemo& session = m_core.session.GetMemo(kWebSessionMemo);
  const bool hasSession = !session.m_value.IsEmpty() && session.HasExpiry() &&
                          session.SecondsLeft(Welm::Time::Now()) > kLeastSeconds;
  if (!inMeeting && !hasSession) return 0;

  const Text server = GetDocServerURL();
  if (server.empty()) return 0;
  TokenOf(inMeeting).askedAt = std::chrono::steady_clock::now();
  RequestPtr request =
      inMeeting
          ? At(server, kGet, kMeetingToken, "api/v1/tokens/inmeeting").EndsWithOwner().Finish()
          : AtWithoutQmk(server, kGet, kUserToken, "api/v1/tokens").EndsWithOwner().Finish();
  Text& id = TokenOf(inMeeting).req_id;
  if (!Send(std::move(request), id)) return 0;
  Welm::Log(Welm::LogLevel::Info, "DoRequestWBToken, in_meeting = ", int(inMeeting),
            ", reqID.GetCData() = ", id);
  return 1;
}

void CQuroCloudDocumentService::TakeToken(CHttpRequest& request, bool failed) {
  const bool inMeeting = request.m_type == kMeetingToken;
  WBTokenContext& context = TokenOf(inMeeting);
  const Text id = request.GetRequestID();
  if (!IsReady() || context.req_id != id) return;  // another one has taken its place
  context.req_id.clear();
  RecordReplyInfo(request);
  m_core.OnHttpRequestFinished(request, failed);

  Reply reply(request, failed);
  const Json::Value* const json = !failed && reply.Status() == 200 ? reply.Json() : nullptr;
  bool status = false;
  Secret token;
  int64_t validityMs = 0;
  if (json) {
    Welm::Take(*json, {{"status", status}});
    Welm::Take(Welm::Member(*json, "result"), {{"token", token}, {"expireTime", validityMs}});
  }
  Welm::Log(Welm::LogLevel::Info,
            inMeeting ? "RequestDoneFor_RequestConfWBToken" : "RequestDoneFor_RequestWBToken",
            ", ret_code = ", m_lastHttpStatus, ", trace_id.GetCData() = ", m_lastTrackingId,
            ", token.GetLength() = ", token.GetLength(), ", expireTime = ", validityMs);

  // Without a token it has failed, whatever it says; else it would be asked again with every tick.
  context.status = status && !token.IsEmpty();
  if (!token.IsEmpty()) {
    context.token = token;
    context.validityMs = validityMs;
    context.obtainedAt = Welm::Time::Uptime();
  }
  m_sinks.Notify(inMeeting ? &Sink::OnRequestConfWBToken : &Sink::OnRequestWBToken, id, 0);
}
