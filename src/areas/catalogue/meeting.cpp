#include "catalogue/meeting.h"

#include <response.pb.h>

#include "areas/catalogue/catalogue.h"
#include "areas/catalogue/kept_body.h"
#include "model/options.h"
#include "platform/json.h"
#include "records/amendment_proto.h"
#include "records/catalogue_proto.h"
#include "requests/draft.h"
#include "requests/typed_row.h"
#include "serialize/record.h"

namespace {

using com::norvane::webapp::proto::Response;

constexpr int32_t kRunningMeetings = 6;  // they have a server of their own

// Amendments.

RequestPtr CreateProfileAmendmentRequest(CNVWebServiceContext& context,
                                         ProfileAmendmentRequest& r) {
  Welm::CStringT numbers, texts;
  for (const auto& [text, number] : r.m_parameters) {
    numbers += std::to_string(number) + ';';
    if (!text.empty()) texts += text + ';';
  }
  return Post(context, "pamendment")
      .Version()
      .Param("intParamsCallAPI", numbers)
      .Param("stringParamsCallAPI", texts)
      .Finish();
}

template <class Request>
void ReadAmendment(Request& r, const Response& reply) {
  if (reply.has_pamendment()) FromProtoToData(reply.pamendment(), r.m_amendment);
}

RequestPtr CreateConfAmendmentRequest(CNVWebServiceContext& context, ConfAmendmentRequest& r) {
  if (r.m_features.empty() || !r.m_features[0].m_name || !r.m_features[0].m_value) return nullptr;
  const ConfAmendmentRequest::Feature& feature = r.m_features[0];
  return Post(context, "conf/amendment")
      .Needs(r.m_meetingId)
      .Version()
      .Param("meeting_id", r.m_meetingId)
      .Param("feature_flag", *feature.m_name + ":" + std::to_string(*feature.m_value))
      .Finish();
}

// Who is invited, and who is there.

RequestPtr CreateSpotActiveMembersRequest(HubCore& core, SpotActiveMembersRequest& r) {
  return Post(core.context, core.GetAccountServerURL(), "conf/spot/active_members")
      .Needs(r.m_spotId)
      .Param("spotId", r.m_spotId)
      .Version()
      .Finish();
}

RequestPtr CreateCopyInvitationRequest(CNVWebServiceContext& context, CopyInvitationRequest&) {
  return Post(context, "im/contact/copyInvitation").Version().Finish();
}

void ReadAddedContact(HubCore& core, CopyInvitationRequest& r, Reply& reply) {
  constexpr int32_t kSessionExpired = 124;
  ReadResult(core, r, reply);
  if (r.m_result == kSessionExpired) {
    core.session.ParkRequestAndUpdateSession(r, reply.Request());
  } else if (r.m_result == 0 && reply.Message()->profile().has_addbuddyemail()) {
    r.m_addedEmail = reply.Message()->profile().addbuddyemail();
  }
}

Welm::CStringT Joined(const std::vector<std::string>& texts) {
  Welm::CStringT joined;
  for (const std::string& text : texts) joined += (&text == texts.data() ? "" : ",") + text;
  return joined;
}

RequestPtr CreateInviteeCredentialRequest(CNVWebServiceContext& context,
                                          InviteeCredentialRequest& r) {
  constexpr const char* kSources[] = {"IM_CHAT", "IM_CONTACT", "PHONE", "PSTN"};
  const bool isKnown = r.m_source >= 0 && r.m_source < std::ssize(kSources);
  return Post(context, context.GetWebServerURL(kRunningMeetings), "conf/invitee/credential")
      .Param("from", isKnown ? kSources[r.m_source] : "")
      .Param("mn", r.m_meetingNumber)
      .Param("mid", r.m_meetingId)
      .Param("pwd", r.m_password)
      .Param("uid", Joined(r.m_userIds))
      .Param("jid", Joined(r.m_jids))
      .Param("pn", Joined(r.m_phoneNumbers))
      .Version()
      .Finish();
}

void ReadCredentials(InviteeCredentialRequest& r, const Response& reply) {
  if (!reply.has_meeting()) return;
  r.m_credentials.clear();
  for (const auto& invitee : reply.meeting().inviteitems()) {
    if (invitee.inviteeid().empty() || invitee.iak().empty()) continue;
    r.m_credentials[invitee.inviteeid()] = invitee.iak();
  }
}

RequestPtr CreateConfInviteesRequest(CNVWebServiceContext& context, ConfInviteesRequest& r) {
  return Post(context, "conf/invitees")
      .Param("mn", r.m_meetingNumber)
      .Param("tk", r.m_token)
      .Param("occurrenceTime", r.m_occurrenceTime)
      .Param("meetingMasterEventId", r.m_meetingMasterEventId)
      .Version()
      .Finish();
}

void ReadInvitees(ConfInviteesRequest& r, const Response& reply) {
  Append(reply.invitees().invitees(), r.m_invitees);
}

RequestPtr CreateConfSubscribeRequest(CNVWebServiceContext& context, ConfSubscribeRequest& r) {
  return Post(context, "conf/subscribe")
      .Param("mn", r.m_meetingNumber)
      .Param("occurrenceTime", r.m_occurrenceTime)
      .Param("meetingMasterEventId", r.m_meetingMasterEventId)
      .Version()
      .Finish();
}

// A running meeting.

RequestPtr CreateConfUpgradeRequest(CNVWebServiceContext& context, ConfUpgradeRequest& r) {
  return Post(context, context.GetWebServerURL(kRunningMeetings), "conf/upgrade")
      .TypedId(r.m_typedRequestId)
      .Needs(r.m_token)
      .Version()
      .Param("tk", r.m_token)
      .Finish();
}

RequestPtr CreateCmrChkpriRequest(CNVWebServiceContext& context, CmrChkpriRequest& r) {
  return Post(context, context.GetWebServerURL(kRunningMeetings), "cmr/chkpri")
      .TypedId(r.m_typedRequestId)
      .Needs(r.m_meetingNumber)
      .Version()
      .Param("mn", r.m_meetingNumber)
      .Finish();
}

void ReadStorage(CmrChkpriRequest& r, const Response& reply) {
  if (reply.has_int64value46()) r.m_field46 = reply.int64value46();
  if (reply.has_cmrstroage()) FromProtoToData(reply.cmrstroage(), r.m_storage);
}

RequestPtr CreatePelkaRecordingRequest(CNVWebServiceContext& context, PelkaRecordingRequest& r) {
  return Post(context, context.GetWebServerURL(kRunningMeetings), "conf/pelkaRecording")
      .TypedId(r.m_typedRequestId)
      .Needs(r.m_userToken)
      .Needs(r.m_meetingNumber)
      .Version()
      .Param("mn", r.m_meetingNumber)
      .Param("utk", r.m_userToken)
      .Param("checked", r.m_checked)
      .Finish();
}

RequestPtr CreateMoveMeetingRequest(CNVWebServiceContext& context, MoveMeetingRequest& r) {
  Draft draft = Post(context, "qp/movemeeting");
  if (r.m_meetingNumber > 0) draft.Param("meeting_number", r.m_meetingNumber);
  return draft.Needs(r.m_deviceCode)
      .Version()
      .Param("vanity_name", r.m_vanityName)
      .Param("dspc", r.m_deviceCode)
      .Param("password", r.m_password)
      .Param("force_accept", 0)
      .Param("join_event_token", r.m_joinEventToken)
      .Finish();
}

void ReadMove(MoveMeetingRequest& r, const Response& reply) {
  const std::string* const action = FindOption(reply.keyvaloptions54(), "action_id");
  if (action) r.m_actionId = *action;
}

RequestPtr CreateLeaveMeetingRequest(CNVWebServiceContext& context, LeaveMeetingRequest& r) {
  return Post(context, "qp/leavemeeting")
      .RefuseIf(r.m_deviceCode.empty() && r.m_jid.empty())
      .Version()
      .Param("dspc", r.m_deviceCode)
      .Param("jid", r.m_jid)
      .Param("isEndMeeting", r.m_endsMeeting ? "true" : "false")
      .Finish();
}

// Documents.

RequestPtr CreateDownloadIcsRequest(CNVWebServiceContext& context, DownloadIcsRequest& r) {
  return Get(context, context.GetWebServerURL(), "conf/download/ics")
      .Query("mn", r.m_meetingNumber)
      .Finish();
}

void ReadIcs(DownloadIcsRequest& r, Reply& reply) {
  constexpr int32_t kMade = 201, kBadRequest = 400, kRefused = 1204;
  r.m_result = kUnusableJson;
  if (reply.Body().empty()) return;
  if (reply.Status() == kBadRequest) r.m_result = kRefused;
  if (reply.Status() != kMade) return;
  r.m_calendar = reply.Body();
  r.m_result = 0;
}

RequestPtr CreateDasDocumentRequest(CNVWebServiceContext& context, DasDocumentRequest& r) {
  return Get(context, context.GetDomainRecord(0).nwsDomain, "nws/das/api/v1/documents")
      .Segment(AsGiven(r.m_documentId))
      .HeaderLine("qak: " + r.m_accessToken.Reveal())
      .Finish();
}

/// The status is the result, also of a success.
void ReadDasDocument(DasDocumentRequest& r, Reply& reply) {
  if (reply.HasFailed() || reply.Status() <= 0) return;
  r.m_result = reply.Status();
  if (reply.Status() != 200 || reply.Body().empty()) return;
  if (const Json::Value* const json = reply.Json()) {
    Welm::Take(*json, {{"docId", r.m_documentId},
                       {"docName", r.m_documentName},
                       {"previewFileDownloadUrl", r.m_previewUrl},
                       {"createTime", r.m_createTime},
                       {"updateTime", r.m_updateTime}});
  } else {
    r.m_result = kUnusableJson;
  }
}

constexpr TypedRow kRows[] = {
    Row<CreateProfileAmendmentRequest>(1, FromMessage<ReadAmendment<ProfileAmendmentRequest>>),
    Row<CreateConfUpgradeRequest>(4),
    Row<CreateCmrChkpriRequest>(5, FromMessage<ReadStorage>),
    Row<CreateConfAmendmentRequest>(8, FromMessage<ReadAmendment<ConfAmendmentRequest>>),
    Row<CreateSpotActiveMembersRequest>(49,
                                        FromReply<KeepBody<&SpotActiveMembersRequest::m_reply>>),
    Row<CreateCopyInvitationRequest>(56, FromReply<ReadAddedContact>),
    Row<CreateInviteeCredentialRequest>(57, FromMessage<ReadCredentials>),
    Row<CreateMoveMeetingRequest>(103, FromMessage<ReadMove>),
    Row<CreateLeaveMeetingRequest>(109),
    Row<CreateConfInviteesRequest>(110, FromMessage<ReadInvitees>),
    Row<CreateConfSubscribeRequest>(111),
    Row<CreatePelkaRecordingRequest>(239),
    Row<CreateDownloadIcsRequest>(243, FromReply<ReadIcs>),
    Row<CreateDasDocumentRequest>(308, FromReply<ReadDasDocument>),
};

}  // namespace

const std::span<const TypedRow> g_meetingRequests = kRows;
