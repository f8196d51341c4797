#include "areas/meeting/meeting_status.h"

#include <response.pb.h>

#include "areas/meeting/web_calls.h"
#include "httprequest/own_domains.h"
#include "model/user_profile.h"
#include "platform/machine.h"
#include "platform/settings.h"

using com::norvane::webapp::proto::Response;
using NV_webservice::httprequest::CHttpRequest;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

enum Type : int32_t {
  kObject = 7,
  kUser = 8,
  kCheck = 9,
  kStart = 10,
  kStatus = 31,
};

}  // namespace

// The status.

static RequestPtr CreateStatusRequest(HubCore& core, const JoinMeetingParams_s& p) {
  constexpr int kDevicePolicy = 23;
  Text server = core.context.GetWebServerURL(kStatus);
  FillFallbackDomain(core.context, server);
  Draft draft =
      Post(core.context, server, p.gatewayMode == "1" ? "conf/gw/vsdk" : "conf/rs", kStatus);
  draft.RefuseIf(p.meetingId.empty() && p.meetingNumber == 0);

  // Which meeting, and by what right.
  if (!p.spotId.empty()) {
    draft.Param("si", p.spotId);
  } else {
    draft.ParamIfSet("mn", p.meetingNumber).Param("pwd", p.password).Param("dspc", p.dspc);
    if (p.meetingNumber == 0 || p.dspc.empty()) draft.Param("id", p.meetingId);
  }
  draft.Param("odspc", p.odspc)
      .Param("pk", p.pk)
      .Param("tk", p.tk)
      .Param("iak", p.iak)
      .Param("jmak", p.jmak)
      .Param("qm_j_token", p.joinToken)
      .Param("qm_j_stype", p.joinSType)
      .Param("qm_sn", p.sn);

  // Who joins, and how.
  draft.Version()
      .Param("uname", p.userName)
      .Param("deviceId", core.context.GetClientGUID())
      .Param("uss", p.uss)
      .Param("suid", p.suid)
      .Param("source", p.source)
      .Param("needWebCheckDLP", p.needWebCheckDLP ? 1 : 0)
      .Param("clientUserSameAsWebUser", p.differsFromWebUser ? 0 : 1)
      .Param("joinType", p.finalJoin ? "finalType" : "")
      .ParamIfSet("qm_cfm", p.cfm);

  return draft.CookieIfSet("_QM_MTG_TRACK_ID", p.trackingId)
      .HeaderIfSet("QM-RF", p.rf)
      .HeaderIfSet("QM-DPG", Welm::QueryStringPolicyValueFromMemory(kDevicePolicy))
      .HeaderIfSet("QM-UNIFIED-TRACKING-ID", p.unifiedTrackingId)
      .HeaderIfSet("QM-QDM-TOKEN", p.qdmToken)
      .HeaderIfSet("QM-WEBVIEW", Welm::GetWebViewVersion())
      .With(&CNVWebServiceContext::AddClientID2Header)
      .Finish();
}

bool MeetingStatus::GetMeetingStatus(const JoinMeetingParams_s& params, Text& id) {
  return Submit(m_core, id, CreateStatusRequest(m_core, params));
}

static void ReadReadableError(const Response& reply, MeetingStatusInfo_s& info) {
  const auto& error = reply.readableerrorresp();
  info.errorTitle = error.title();
  info.errorDesc = error.desc();
  info.errorWebClientUrl = error.webclienturl();
  info.errorValue4 = error.firstnumber();
  info.errorValue6 = error.secondnumber();
  // Links of the product's own sites only.
  if (NV_webservice::httprequest::IsOwnDomainURL(error.link())) info.errorLink = error.link();
}

static void ReadInfo(const ClassicReply& r, MeetingStatusInfo_s& info) {
  ReadIPInfo(r.message, info.ip, info.country);
  ReadMeetingOptions(r.message, {.showPrivacyWindow = info.showPrivacyWindow,
                                 .twName = info.twFlag,
                                 .privacyUrl = info.privacyUrl,
                                 .privacyUrlForRealName = info.privacyUrlForRealName,
                                 .termsUrl = info.termsUrl,
                                 .minimumVersion = info.minimumVersion,
                                 .webClientJoinUrl = info.webClientJoinUrl,
                                 .externalUrl = info.externalUrl,
                                 .resetPasswordUrl = info.resetPasswordUrl,
                                 .policyContent = info.policyContent,
                                 .brandingDomain = info.brandingDomain});
  for (const auto& option : r.message.keyvaloptions63()) {
    if (!option.has_key() || !option.has_val() || !option.has_int32value3()) continue;
    info.extraOptions.push_back({option.key(), option.val(), option.int32value3() == 1});
  }
  info.clientId2 = r.request.GetClientID2Key();
  info.marketplaceHomeUrl = r.message.marketplace().homeurl();
  info.marketplaceCdnUrl = r.message.marketplace().cdnurl();
  info.marketplaceApiUrl = r.message.marketplace().apiurl();
  ReadReadableError(r.message, info);
}

static void TellStatus(const ClassicReply& r) {
  constexpr int32_t kInMeeting = 1;
  MeetingStatusInfo_s info;
  info.connectionInfo = r.request.GetTransferStats();
  if (r.isReadable) ReadInfo(r, info);
  MeetingItemPtr item;
  if (r.code == 0 && r.message.has_meeting()) {
    ServerDomainInfo domains;
    r.hub.ApplyServerDomainFromResponse(&r.request, r.message, kInMeeting, domains);
    item = MakeItem(r.hub, r.message);
    info.profile = MakeProfile(r.message);
    info.tlsVersionClass = r.request.GetTLSVersion();
  } else if (r.code == 0) {
    TellIssue(r, Sink::kUnreadable);
  }
  r.hub.sinks.Notify(&Sink::OnGetMeetingStatusDone, r.id, r.code, item, info);
}

constexpr Conduct kAsksStatus{.badStatus = Notice::After,
                              .unreadable = Notice::Before,
                              .unreadableCode = ResultCode::kIncomplete,
                              .isSentAgain = true,
                              .replyFlag = 1,
                              .flagFirst = true};
constexpr ClassicRow kStatusCall{kStatus, "NVWS::RDFGetMeetingStatus", kAsksStatus, TellStatus};

/// Some servers want the client's id sealed for them; their key comes with the refusal.
void MeetingStatus::ReadStatus(CHttpRequest& request, bool failed) {
  constexpr int32_t kClientId2Wanted = 210, kNoClientId2 = 5006;
  Reply reply(request, failed);
  const Response* const message = reply.GoodMessage();
  if (message) ReadPublicKey(m_core, *message);
  if (!message || message->result() != kClientId2Wanted) {
    return Judge(m_core, kStatusCall, request, failed);
  }
  m_core.OnHttpRequestFinished(request, failed);
  if (SendWithClientId2(m_core, request)) return;
  MeetingStatusInfo_s info;
  info.connectionInfo = request.GetTransferStats();
  m_core.sinks.Notify(&Sink::OnGetMeetingStatusDone, qNet::ReportedId(request), kNoClientId2,
                      MeetingItemPtr(), info);
}

// All others.

bool MeetingStatus::GetMeetingObject(const Text& meetingId, const Text& meetingNumber, Text& id) {
  return Submit(m_core, id,
                ToWeb(m_core, kObject, "conf/r")
                    .RefuseIf(meetingId.empty() && meetingNumber.empty())
                    .Version()
                    .Param("id", meetingId)
                    .Param("mn", meetingId.empty() ? meetingNumber : Text()));
}

static void TellObject(const ClassicReply& r) {
  r.hub.sinks.Notify(&Sink::OnGetMeetingObjectDone, r.id, r.code, MakeItem(r.hub, r.message),
                     MeetingStatusInfo_s());
}

bool MeetingStatus::SetUserRecord(const UserRecord_s& user) {
  if (m_core.user.accountId.empty()) {
    m_core.user.id = user.text3;
    m_core.user.accountId = user.text4;
  }
  m_core.context.SetUserRecord(user);
  return true;
}

bool MeetingStatus::GetUserInfo(const Text& userId, Text& id) {
  return Submit(m_core, id, ToWeb(m_core, kUser, "profile/r").Version().Param("id", userId));
}

static void TellUser(const ClassicReply& r) {
  r.hub.sinks.Notify(&Sink::OnGetUserInfoDone, r.id, r.code,
                     UserProfilePtr(MakeProfile(r.message)));
}

bool MeetingStatus::MeetingStatusCheck(const Text& meetingId, Text& id) {
  return Submit(m_core, id,
                ToWeb(m_core, kCheck, "conf/sc")
                    .Needs(meetingId)
                    .Id(meetingId)
                    .Version()
                    .Param("id", meetingId)
                    .Param("deviceId", m_core.context.GetClientGUID()));
}

static void TellCheck(const ClassicReply& r) {
  r.hub.sinks.Notify(&Sink::OnMeetingStatusCheckDone, r.id, r.code, r.id);
}

bool MeetingStatus::StartMeeting(const Text& meetingId, Text& id) {
  return Submit(m_core, id,
                ToWeb(m_core, kStart, "conf/s").Needs(meetingId).Version().Param("id", meetingId));
}

constexpr Conduct kAsksObject{.movedCode = kMoved,
                              .unreadable = Notice::Before,
                              .unreadableCode = 0,
                              .refused = Notice::Before,
                              .isSentAgain = true,
                              .replyFlag = 0,
                              .flagFirst = true};
constexpr Conduct kStarts{.movedCode = kMoved,
                          .unreadable = Notice::Before,
                          .refused = Notice::Before,
                          .isSentAgain = true};
constexpr Conduct kAsksUser{.readsAnyStatus = true,
                            .movedCode = kMoved,
                            .unreadable = Notice::Before,
                            .refused = Notice::Before,
                            .isSentAgain = true};
constexpr Conduct kChecks{.readsAnyStatus = true,
                          .movedCode = kMoved,
                          .unreadable = Notice::Before,
                          .unreadableCode = 0,
                          .refused = Notice::Before,
                          .isSentAgain = true};

constexpr ClassicRow kCalls[] = {
    {kObject, "NVWS::RDFGetMeetingObject", kAsksObject, TellObject, &Response::has_meeting},
    {kUser, "NVWS::RDFGetUserInfo", kAsksUser, TellUser, &Response::has_profile},
    {kCheck, "NVWS::RDFMeetingStatusCheck", kChecks, TellCheck, &Response::has_meeting},
    {kStart, "NVWS::RDFStartMeeting", kStarts, TellItem<&Sink::OnStartMeetingDone>,
     &Response::has_meeting},
};

MeetingStatus::MeetingStatus(HubCore& core) : m_core(core) {
  AddCalls(core, kCalls);
  core.completions.Add(*this, {{kStatus, &MeetingStatus::ReadStatus}});
}
