#include <response.pb.h>

#include "areas/client/client_services.h"
#include "generic_message_sink.h"
#include "requests/classic_call.h"

using Request = Completions::CHttpRequest;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

enum Type : int32_t {
  kRawUrl = 15,
  kKeepAlive = 18,
  kInvitation = 19,
  kPing = 28,
  kNOSCredential = 30,
  kInviteUrl = 35,
  kPlainGet = 250,
  kPlainPost = 251,
  kDiagnostic = 252,  // of the hub
};

std::string BodyOf(const Request& request) {
  return {request.GetResponseData(), request.GetResponseDataSize()};
}

}  // namespace

bool ClientServices::GetQakQueryParam(Welm::CSensitiveStringT& parameter, int32_t useContextKey) {
  const auto& ofMeeting = m_hub.context.GetUserRecord().accessToken;
  const bool isOfMeeting = useContextKey && !ofMeeting.IsEmpty();
  const auto& key = isOfMeeting ? ofMeeting : m_hub.session.GetMemo(kWebSessionMemo).m_value;
  parameter = "qak=";
  parameter.Append(key.View());
  return !key.IsEmpty();
}

// Requests to any server

bool ClientServices::RawUrlRequest(const Text& url, Text& requestId) {
  return Submit(m_hub, requestId, Get(m_hub.context, url, "", kRawUrl).NoCommonHeaders());
}

bool ClientServices::SendGetHttpMessage(const Text& url, Text& requestId) {
  return Submit(m_hub, requestId, Get(m_hub.context, url, "", kPlainGet).NoCommonHeaders());
}

bool ClientServices::SendPostHttpMessage(const Text& url, const Fields& fields, Text& requestId) {
  Draft draft = Post(m_hub.context, url, "", kPlainPost);
  draft.Version().NoCommonHeaders();
  for (const auto& [name, value] : fields) draft.Param(name.c_str(), value);
  return Submit(m_hub, requestId, draft);
}

static void ReadRawUrl(HubCore& hub, Request& request, bool failed) {
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFRawUrlRequest");
  const int32_t code = CodeOfAnswer(request, failed);
  hub.OnHttpRequestFinished(request, failed);
  hub.sinks.Notify(&Sink::OnRawUrlRequestDone, request.GetRequestID(), code,
                   code ? std::string() : BodyOf(request));
}

template <auto operation>
static void ReadPlainMessage(HubCore& hub, Request& request, bool failed) {
  const CWelmPerfTelemetryStacks scope("webservice", request.m_type == kPlainPost
                                                         ? "NVWS::RDF_SendPostHttpMessage"
                                                         : "NVWS::RDF_SendGetHttpMessage");
  hub.OnHttpRequestFinished(request, failed);
  if (!hub.messageSink) return;
  (hub.messageSink->*operation)(request.GetRequestID(), CodeOfTransfer(request, failed));
}

// Invitations

bool ClientServices::SendEmailInvitation(const Text& meetingId, const Text& userName,
                                         const Text& attendees, Text& requestId) {
  Draft draft = Post(m_hub.context, "conf/invite", kInvitation);
  draft.Needs(meetingId)
      .Needs(userName)
      .Needs(attendees)
      .Version()
      .Param("id", meetingId)
      .Param("username", userName)
      .Param("attendees", attendees);
  return Submit(m_hub, requestId, draft);
}

constexpr ClassicRow kInvitationCall[] = {{kInvitation,
                                           "NVWS::RDFSendEmailInvitation",
                                           {.readsAnyStatus = true,
                                            .movedCode = kMoved,
                                            .unreadable = Notice::Before,
                                            .unreadableCode = 0,
                                            .refused = Notice::Before,
                                            .isSentAgain = true},
                                           TellCode<&Sink::OnSendEmailInvitationDone>}};

bool ClientServices::GetMeetingInviteUrl(const Text& type, const Text& id, const Text& email,
                                         Text& requestId) {
  Draft draft =
      Post(m_hub.context, m_hub.context.GetWebServerURL(kInviteUrl), "conf/invite_url", kInviteUrl);
  draft.Needs(type).Needs(id).Version().Param("type", type).Param("id", id).Param("email", email);
  return Submit(m_hub, requestId, draft);
}

static void ReadInviteUrl(HubCore& hub, Request& request, bool failed) {
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFGetMeetingInviteUrl");
  hub.OnHttpRequestFinished(request, failed);
  const bool isGood = !failed && request.GetHttpStatus() == 200;
  if (!failed && !isGood) TellRefusal(hub, request);
  hub.sinks.Notify(&Sink::OnGetMeetingInviteUrlDone, request.GetRequestID(), isGood,
                   isGood ? Text(BodyOf(request)) : Text());
}

// The web server itself

bool ClientServices::GetQCList(Text& requestId, int32_t freshConnection) {
  Draft draft = Post(m_hub.context, "ping", kPing);
  if (freshConnection) draft.Request().SetFreshConnect();
  return Submit(m_hub, requestId, draft.Version());
}

static void ReadQCList(HubCore& hub, Request& request, bool failed) {
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFGetQCList");
  hub.OnHttpRequestFinished(request, failed);
  const int32_t code = CodeOfAnswer(request, failed), status = request.GetHttpStatus();
  if (!failed && status != 200 && status != 302) TellRefusal(hub, request);
  hub.sinks.Notify(&Sink::OnGetQCListDone, request.GetRequestID(), code,
                   code ? Text() : Text(BodyOf(request)));
}

bool ClientServices::FetchNOSCredential(Text& requestId) {
  Draft draft = Post(m_hub.context, "nostoken", kNOSCredential);
  return Submit(m_hub, requestId, draft.Version());
}

static void ReadNOSCredential(HubCore& hub, Request& request, bool failed) {
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFFetchNOSCredential");
  hub.OnHttpRequestFinished(request, failed);
  Reply reply(request, failed);
  const auto code = ReadMessage(hub, reply);
  if (!code) return;
  Welm::CSensitiveStringT token;
  if (*code == 0) token = reply.Message()->nostoken();
  hub.sinks.Notify(&Sink::OnFetchNOSCredentialDone, request.GetRequestID(), *code, token);
}

/// Others send it, to keep the user's session alive.
static void ReadKeepAlive(HubCore& hub, Request& request, bool failed) {
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFKeepAlive");
  hub.OnHttpRequestFinished(request, failed);
  if (!failed && request.GetHttpStatus() != 200) hub.sinks.Notify(&Sink::OnKeepAliveFailed);
}

void ClientServices::AddWebCalls() {
  AddCalls(m_hub, kInvitationCall);
  constexpr struct {
    Type type;
    void (*read)(HubCore&, Request&, bool failed);
  } kRows[] = {
      {kRawUrl, ReadRawUrl},
      {kKeepAlive, ReadKeepAlive},
      {kPing, ReadQCList},
      {kNOSCredential, ReadNOSCredential},
      {kInviteUrl, ReadInviteUrl},
      {kPlainGet, ReadPlainMessage<&IGenericMessageSink::OnGetMessageDone>},
      {kDiagnostic, ReadPlainMessage<&IGenericMessageSink::OnGetMessageDone>},
      {kPlainPost, ReadPlainMessage<&IGenericMessageSink::OnPostMessageDone>},
  };
  for (const auto& [type, read] : kRows) {
    m_hub.completions.Add(type, std::bind_front(read, std::ref(m_hub)));
  }
}
