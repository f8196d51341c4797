// Joining a meeting that somebody else has started.
#include <response.pb.h>

#include <algorithm>

#include "areas/calls/calls.h"
#include "areas/calls/meeting_reply.h"
#include "platform/log.h"
#include "platform/machine.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "requests/shared_parts.h"

using NV_webservice::httprequest::kEmitterRequest;

namespace {

bool NamesMeeting(const JoinMeetingInput& r) {
  const ExtraJoinTarget& extra = r.m_extraJoinTarget;
  const Welm::CStringT* const names[] = {&r.m_meetingId, &r.m_vanityUrl, &r.m_sharingCode,
                                         &r.m_pmiUid, &r.m_spotId};
  return std::ranges::any_of(names, [](const auto* name) { return !name->empty(); }) ||
         !r.m_jmak.IsEmpty() || r.m_meetingNumber ||
         (!extra.first.empty() && !extra.second.empty() && extra.number) ||
         (!r.m_wd.empty() && !r.m_dpPath.empty());
}

const char* PathOf(const JoinMeetingInput& r) {
  if (r.m_qhMeeting) return "qp/joinqhmeeting";
  return r.m_videoSdkGateway == "1" ? "conf/gw/vsdk" : "conf/j";
}

/// The first one that is known names the meeting.
void AddMeeting(Draft& draft, const JoinMeetingInput& r) {
  if (!r.m_spotId.empty()) {
    draft.Param("si", r.m_spotId);
  } else if (r.m_meetingNumber) {
    draft.Param("mn", r.m_meetingNumber);
  } else if (!r.m_vanityUrl.empty()) {
    draft.Param("vurl", r.m_vanityUrl);
  } else if (!r.m_sharingCode.empty()) {
    draft.Param("dspc", r.m_sharingCode);
  } else {
    draft.Param("id", r.m_meetingId);
  }
}

/// By what right.
void AddPasses(Draft& draft, const JoinMeetingInput& r) {
  draft.Param("wd", r.m_wd)
      .Param("dpPath", r.m_dpPath)
      .ParamIfSet("omn", r.m_originalMeetingNumber)
      .Param("odspc", r.m_prevSharingCode)
      .Param("rmst", r.m_roomSecret)
      .Param("pwd", r.m_password)
      .Param("pk", r.m_pk)
      .Param("tk", r.m_tk)
      .Param("pmiuid", r.m_pmiUid)
      .Param("lepk", r.m_lepk)
      .Param("qm_j_token", r.m_joinToken)
      .Param("qm_j_stype", r.m_joinSType)
      .Param("iak", r.m_iak)
      .Param("jmak", r.m_jmak)
      .Param("qm_sn", r.m_sn);
}

void AddPerson(Draft& draft, const JoinMeetingInput& r) {
  draft.Param("uname", r.m_userName)
      .Param("email", r.m_email)
      .Param("customEmailByUser", r.m_customEmailByUser != 0 ? 1 : 0)
      .Param("uss", r.m_uss)
      .Param("suid", r.m_suid)
      .Param("clientUserSameAsWebUser", r.m_webUserDiffers ? 0 : 1);
}

void AddHeaders(Draft& draft, const JoinMeetingInput& r) {
  constexpr int kDataGroupPolicy = 23;
  draft.HeaderIfSet("QM-RF", r.m_rfValue)
      .HeaderIfSet("QM-DPG", Welm::QueryStringPolicyValueFromMemory(kDataGroupPolicy))
      .HeaderIfSet("QM-UNIFIED-TRACKING-ID", r.m_unifiedTrackingId)
      .HeaderIfSet("QM-QDM-TOKEN", r.m_qdmToken)
      .HeaderIfSet("QM-IP-FOR-QC", r.m_ipForQc)
      .With(&CNVWebServiceContext::AddOriginHeader)
      .With(&CNVWebServiceContext::AddClientID2Header)
      .HeaderIfSet("QM-WEBVIEW", Welm::GetWebViewVersion())
      .HeaderIfSet("QM-CFM-OPTION", r.m_cfmOption)
      .HeaderIfSet("QM-WEB-TOKEN", r.m_webToken);
}

/// The number, the id and the codes let anybody in who reads them.
void LogJoin(const JoinMeetingInput& r) {
  const auto shown = [](const Welm::CStringT& text) { return text.empty() ? "-" : "*****"; };
  Welm::Log(Welm::LogLevel::Info, "[Emitter]ConstructRequest Meet No:***** URL:",
            r.m_vanityUrl.empty() ? Welm::CStringT("-") : r.m_vanityUrl,
            " ID:***** ParingCode:", shown(r.m_sharingCode),
            " PrevSharingCode:", shown(r.m_prevSharingCode),
            " Room Secret size:", r.m_roomSecret.View().size(), " Tracking code:",
            r.m_meetingTrackId.empty() ? Welm::CStringT("-") : r.m_meetingTrackId,
            " Jmak Length:", r.m_jmak.View().size());
}

class JoinMeeting final : public ReportedMeetingCall<qJoinExistedMeetingRequestEntity> {
 public:
  JoinMeeting(HubCore& core, std::shared_ptr<Record> record)
      : ReportedMeetingCall(core, std::move(record), "join_existed_meeting") {}

  RequestPtr ConstructRequest(bool& commonHeaders) override {
    constexpr int32_t kJoin = 6, kNoHandshake = 100035000;
    commonHeaders = true;
    m_context.m_fallbackDomain.clear();
    m_record.m_clientAction = 0;
    const JoinMeetingInput& r = m_record;
    if (!NamesMeeting(r)) return nullptr;
    LogJoin(r);
    Draft draft = Post(m_context, m_context.GetWebServerURL(kJoin), PathOf(r), kEmitterRequest);
    AddMeeting(draft, r);
    AddPasses(draft, r);
    AddPerson(draft, r);
    AddHeaders(draft, r);
    draft.Version()
        .Param("deviceId", m_context.GetClientGUID())
        .Param("source", r.m_source)
        .Param("needWebCheckDLP", r.m_needWebCheckDLP != 0 ? 1 : 0)
        .ParamIfSet("qm_cfm", r.m_cfm)
        .Param("web_param", r.m_webParam)
        .ReplyHeaders();
    RequestPtr request = Finish(draft, r.m_meetingTrackId, m_record.m_joinedMeeting);
    if (request && r.m_previousErrorCode == kNoHandshake)
      request->ChangeDefaultSSLHandshakeVersion();
    return request;
  }

  EmitterResult HandleResponse(CHttpRequest& request, const Response& reply) override {
    constexpr int32_t kNothingToTell = 4104;
    const MeetingReply r{m_core, request, reply, m_record};
    TakeReply(r, "Join");
    r.StoreCustomKey(&IQMMeetingBridgeExport::IsReadyForJoin);
    r.ReadOptions();
    ReadClientAction(request);
    if (reply.result() == r.kClientId2Wanted) {
      if (SendWithClientId2(m_core, request)) return EmitterResult::SentAgain;
      m_record.m_resultCode = r.kNoClientId2;
      return EmitterResult::Done;
    }
    TakeServerTime(reply);
    r.ReadPlaces();
    r.TellFlag();
    if (reply.has_collectionsamplingconfig()) {
      m_core.sampling.UpdateAndSaveSamplingConfig(reply.collectionsamplingconfig(), false, false);
    }
    if (reply.result() == kNothingToTell) return EmitterResult::Done;
    ReportReply(m_diagnostics, r);
    m_record.m_joinedMeeting = r.ReadMeeting();
    if (m_record.m_joinedMeeting && reply.result() != r.kOtherServer) EnterMeeting();
    r.TellSettings();
    return EmitterResult::Done;
  }

 private:
  void ReadClientAction(const CHttpRequest& request) {
    Text action;
    if (request.GetResponseHeader("x-qm-client-action", action)) {
      Welm::StringToInt64(action, m_record.m_clientAction);
    }
  }

  void EnterMeeting() {
    const auto take = [&](const char* option, Text& target) {
      const Text value = m_record.m_joinedMeeting->GetMeetingOptionValue(option);
      if (!value.empty()) target = value;
    };
    take("dtResultUrl", m_core.dtResultUrl);
    take("dtHelpUrl", m_core.dtHelpUrl);
    const bool isUserActive =
        m_record.m_profile && !Text(m_record.m_profile->GetActiveUserQak()).empty();
    m_core.user.meetingKey =
        isUserActive ? m_context.GetUserRecord().accessToken : Welm::CSensitiveStringT();
  }
};

}  // namespace

void ServeMeetingJoins(HubCore& core) {
  Serve<JoinMeeting>(core, 50016);
}
