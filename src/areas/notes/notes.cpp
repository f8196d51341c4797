#include "areas/notes/notes.h"

#include <json/value.h>
#include <response.pb.h>

#include "httprequest/transfer_log.h"
#include "platform/json.h"
#include "platform/log.h"
#include "requests/classic_call.h"
#include "requests/draft.h"

using namespace NV_webservice::httprequest;

namespace {

constexpr char kNotes[] = "api/v1/notes";
constexpr int32_t kTokenOutside = 633, kTokenInMeeting = 634, kCollaboration = 635;

bool LogAndSubmit(HubCore& core, const char* operation, RequestPtr request, Welm::CStringT& id) {
  if (!request) return false;
  Welm::Log(Welm::LogLevel::Info, operation, ", request_url = ", MaskURL(request->GetURL()));
  return Submit(core, id, std::move(request));
}

void ReadOutcome(const CHttpRequest& request, bool failed, NotesCollaborationResult& result) {
  constexpr int32_t kNoReply = 408;
  const int32_t status = failed ? 0 : request.GetHttpStatus();
  result.m_requestId = request.GetRequestID();
  result.m_httpStatus = status > 0 ? status : kNoReply;
  if (!failed) request.GetResponseHeader("x-qm-trackingid", result.m_trackingId);
}

}  // namespace

CQuroNotesWebService::CQuroNotesWebService(HubCore& core) : m_core(core) {
  core.completions.Add(*this,
                       {{kTokenOutside, &CQuroNotesWebService::RequestDoneForNotesToken},
                        {kTokenInMeeting, &CQuroNotesWebService::RequestDoneForNotesToken},
                        {kCollaboration, &CQuroNotesWebService::RequestDoneForStartCollaboration}});
}

bool CQuroNotesWebService::HasValidWebSession() {
  const CQuroSessionMemo& session = m_core.session.GetMemo(kWebSessionMemo);
  return m_knowsSession && !session.m_value.IsEmpty() && session.m_state == CQuroSessionMemo::kNew;
}

void CQuroNotesWebService::ServerSettings(const com::norvane::webapp::proto::Response& reply,
                                          bool inMeeting) {
  const auto& notes = reply.quronotesproto();
  NotesSettings settings;
  settings.m_enabled = inMeeting ? notes.boolvalue2() : notes.boolvalue1();
  settings.m_notesDomain = notes.notesdomain();
  settings.m_dasDomain = notes.dasdomain();
  settings.m_canvasPath = notes.canvaspath();
  settings.m_dashboardPath = notes.dashboardpath();
  if (!inMeeting) settings.m_shareUrlRegularExpr = notes.shareurlregularexpr();
  SetNotesSettings(inMeeting, settings);
}

bool CQuroNotesWebService::GetNotesTokenRequest(bool inMeeting, Text& id) {
  const int32_t type = inMeeting ? kTokenInMeeting : kTokenOutside;
  Draft draft =
      Get(m_core.context, m_core.context.Announce(GetNotesDomain(inMeeting)), kNotes, type);
  draft.Path(inMeeting ? "tokens/inmeeting" : "tokens/outmeeting");
  if (inMeeting) draft.Needs(m_qmkToken).Cookie("qmk", m_qmkToken.View());
  return LogAndSubmit(m_core, "GetNotesTokenRequest",
                      draft.RefuseIf(!m_isOpen).VersionHeader().EndsWithOwner().Finish(), id);
}

bool CQuroNotesWebService::GetStartCollaborationRequest(const NotesCollaborationParams& p,
                                                        Text& id) {
  Json::Value body;
  body["confId"] = p.m_confId;
  body["topmmr"] = p.m_topMmr;
  body["topzone"] = p.m_topZone;
  body["user"] = p.m_user;
  body["isbo"] = p.m_isBreakout;
  body["is100Bo"] = p.m_is100Breakout;
  body["conftoken"] = p.m_confToken.Reveal();
  body["bo_tk"] = p.m_breakoutToken.Reveal();
  body["sharingrole"] = p.m_sharingRole;
  body["meetingNum"] = p.m_meetingNum;
  body["email"] = p.m_email;
  return LogAndSubmit(
      m_core, "GetStartCollaborationRequest",
      Post(m_core.context, m_core.context.Announce(GetNotesDomain(true)), kNotes, kCollaboration)
          .Segment(AsGiven(p.m_noteId))
          .Segment("conference")
          .RefuseIf(!m_isOpen || !p.m_user)
          .Needs(p.m_confId)
          .Needs(m_qmkToken)
          .Cookie("qmk", m_qmkToken.View())
          .Header("notes-meeting", p.m_notesMeetingValue)
          .VersionHeader()
          .Json(body)
          .EndsWithOwner()
          .Finish(),
      id);
}

void CQuroNotesWebService::RequestDoneForNotesToken(CHttpRequest& request, bool failed) {
  if (!m_isOpen) return;
  NotesTokenResult result;
  ReadOutcome(request, failed, result);
  Reply reply(request, failed);
  if (const Json::Value* const json = failed ? nullptr : reply.Json()) {
    Welm::Take(Welm::Member(*json, "result"),
               {{"token", result.m_token}, {"expireTime", result.m_expireTime}});
  }
  m_sinks.Notify(&IQuroNotesWebServiceSink::OnNotesTokenResult, result);
}

void CQuroNotesWebService::RequestDoneForStartCollaboration(CHttpRequest& request, bool failed) {
  if (!m_isOpen) return;
  NotesCollaborationResult result;
  ReadOutcome(request, failed, result);
  m_sinks.Notify(&IQuroNotesWebServiceSink::OnStartCollaborationResult, result);
}
