#include "areas/chat/chat_service.h"

#include "areas/chat/chat_call.h"
#include "core/constants.h"
#include "platform/perf.h"
#include "qNet/url_request_client.h"
#include "requests/typed_row.h"

using NV_webservice::ChatReply;
using NV_webservice::ChatRow;

namespace {

constexpr int32_t kFirst = 1000, kLast = 1999;
constexpr int32_t kSessionWanted = 490;  // an HTTP status
constexpr uint32_t kBadToken = 3, kBadSecret = 4;

bool IsForKeys(int32_t id) {
  return id >= 1500 && id <= 1510;
}

const ChatRow* RowOf(const BaseRequest& typed) {
  using namespace NV_webservice;
  return FindRow(
      {g_historyRequests, g_pinRequests, g_threadRequests, g_commentRequests, g_reactionRequests,
       g_channelRequests, g_memberRequests, g_personalRequests, g_cardRequests, g_keyRequests},
      typed.m_typedRequestId);
}

/// The service's own result. Zero when the reply has none.
uint32_t ReadResult(const ChatReply& reply, NV_webservice::XMSBaseRequest& typed) {
  uint32_t result = 0;
  const bool isThere = Welm::Member(reply.json, "result").isUInt();
  Welm::Take(reply.json, {{"result", result}});
  if (isThere) typed.xmsResult = int32_t(result);
  return result;
}

/// A list or a number is none of the service's replies.
uint32_t ReadParsed(const ChatRow& row, NV_webservice::XMSBaseRequest& typed,
                    const ChatReply& reply) {
  if (!reply.json.isNull() && !reply.json.isObject()) return 0;
  const uint32_t result = ReadResult(reply, typed);
  if (row.read) row.read(typed, reply);
  return result;
}

}  // namespace

CXmppMicroService::CXmppMicroService(HubCore& core)
    : m_core(core),
      m_tokens(
          core,
          {kBadToken, 1026, "TokenInvalidHandler", "token", "renew token. renew req:", "event 3",
           "event 4"},
          [this](const BaseRequest&, Text& id) { return m_sink && m_sink->RenewXmsToken(id); }),
      m_secrets(core,
                {kBadSecret, 1025, "AuthErrorHandler", "secret",
                 "renew secret, renew req:", "event1", "event2"},
                [this](const BaseRequest& refused, Text& id) {
                  return m_sink && m_sink->RenewXmsSecret(refused, id);
                }) {
  core.typedRequests.Add(kFirst, kLast, *this);
}

// Requests on their way out.

const CXmppMicroService::Text& CXmppMicroService::Server(bool ofAccount) const {
  return ofAccount ? m_core.user.urls.microServiceEndpoint : m_core.user.microServiceEndpoint;
}

RequestPtr CXmppMicroService::BuildRequest(BaseRequest& base) {
  const ChatRow* const row = RowOf(base);
  auto* const typed = dynamic_cast<XMSBaseRequest*>(&base);
  if (!row || !typed) return nullptr;
  const bool isInMeeting = typed->isMeetingChat && row->Has(NV_webservice::kInMeetings);
  if ((isInMeeting ? m_meeting.server : Server()).empty()) return nullptr;

  Credentials credentials;
  if (m_sink) m_sink->GetXmsToken(credentials.token);
  if (m_sink) m_sink->GetXmsSecret(credentials.secret);
  if (!m_sink) return nullptr;  // the host may take it back while it is asked
  if (credentials.token.IsEmpty() && !isInMeeting) {
    Text renewalId;
    m_sink->RenewXmsToken(renewalId);
    return nullptr;
  }
  return IsForKeys(row->id) ? BuildForKeys(*typed, credentials)
                            : Build(*typed, credentials, isInMeeting);
}

RequestPtr CXmppMicroService::Build(XMSBaseRequest& typed, const Credentials& credentials,
                                    bool isInMeeting) {
  const ChatRow& row = *RowOf(typed);
  const std::optional<Text> body = row.write(typed, credentials.secret);
  if (!body) return nullptr;
  const Text time = std::to_string(Welm::Time::MM_Now().ToTimeT() * 1000);

  const Text& server = isInMeeting ? m_core.context.Announce(m_meeting.server) : Server();
  Draft draft = Begin(m_core.context, row, server, typed);
  draft.Query("cv", kServiceVersion);
  if (isInMeeting) {
    draft.Query("mn", m_meeting.number)
        .Header("utk", m_meeting.userToken.Reveal())
        .Header("mtk", m_meeting.meetingToken.Reveal());
  }
  if (row.Has(NV_webservice::kQuiet)) draft.QuietReply();
  if (row.Has(NV_webservice::kZipped)) typed.m_flags |= BaseRequest::kRequestGzip;
  if (typed.m_flags & BaseRequest::kRequestGzip) draft.Gzip().ReplyHeaders();
  return draft.HeaderLine("customEmoji:1")
      .Body(*body, NV_webservice::httprequest::kJson)
      .Header("XMS-Token", credentials.token.Reveal())
      .Header("XMS-Hash", NV_webservice::Sign(time, *body, credentials.secret))
      .Header("XMS-Timestamp", time)
      .Header("XMS-Ver", "1.0")
      .TrackingHeader()
      .Finish();
}

RequestPtr CXmppMicroService::BuildForKeys(XMSBaseRequest& typed, const Credentials& credentials) {
  const ChatRow& row = *RowOf(typed);
  const Text& server = m_core.user.keyService.url;
  const std::optional<Text> body = row.write(typed, credentials.secret);
  if (!body || server.empty()) return nullptr;
  Draft draft = Begin(m_core.context, row, server, typed);
  row.address(draft, typed);
  // The session's headers name the type of the body, too.
  RequestPtr request = draft.Query("cv", kServiceVersion)
                           .Body(*body, NV_webservice::httprequest::kNoContentType)
                           .Finish();
  if (request) m_core.session.AddKmsHeaders(*request, m_core.user.keyService.token);
  return request;
}

// And back.

void CXmppMicroService::ReadReply(BaseRequest& base, Reply& reply) {
  const ChatRow& row = *RowOf(base);
  auto& typed = static_cast<XMSBaseRequest&>(base);
  if (!reply.HasFailed() && reply.Status() == kSessionWanted) return RenewSession(typed, reply);

  uint32_t result = 0;
  if (typed.wantsReply) {
    const std::optional<ChatReply> parsed = NV_webservice::ParseReply(reply);
    if (parsed) {
      result = ReadParsed(row, typed, *parsed);
    } else if (row.read) {
      typed.m_result = kUnusableJson;
    }
  }
  // What a former user has asked for must not leave in the next one's name. The host hears of
  // renewals, and may sign out at once.
  const auto mayLeaveAgain = [&] { return m_core.user.Owns(reply.Request()); };
  if (mayLeaveAgain() && IsForKeys(row.id) && result == kBadToken) RenewKeyServiceToken(reply);
  if (mayLeaveAgain() && !typed.isMeetingChat && !m_tokens.Hold(typed, result)) {
    m_secrets.Hold(typed, result);
  }
}

void CXmppMicroService::RenewSession(XMSBaseRequest& typed, const Reply& reply) {
  if (typed.isMeetingChat) {
    if (m_sink) m_sink->OnMeetingChatUnauthorized();
  } else if (RowOf(typed)->Has(NV_webservice::kWaitsForSession)) {
    m_core.session.ParkRequestAndUpdateSession(typed, reply.Request());
  } else {
    m_core.session.OnRequestDone(reply.Request());
  }
}

void CXmppMicroService::RenewKeyServiceToken(const Reply& reply) {
  if (m_core.user.keyService.token.IsEmpty()) {
    m_core.session.UpdateWebSessionState(reply.Request());
  } else {
    m_core.session.SendE2EKmsRefreshTokenRequest();
  }
}

// The hub's days.

void CXmppMicroService::OnIdle(Welm::Time now) {
  const CWelmPerfTelemetryStacks scope("webservice", "m_xmppMicroService.HeartBeat");
  constexpr int64_t kSpacingMs = 801;
  const int64_t since = (now - m_lastHeartBeat).InMilliseconds();
  if (since > 0 && since < kSpacingMs) return;
  m_lastHeartBeat = now;
  m_tokens.SendWhatIsDue();
  m_secrets.SendWhatIsDue();
}

void CXmppMicroService::BeforeTerm() {
  m_tokens.EndAll();
  m_secrets.EndAll();
}

void CXmppMicroService::SignedOut() {
  BeforeTerm();
  m_meeting = {};
}
