#include "areas/meeting/meeting_requests.h"

#include <response.pb.h>

#include "areas/meeting/meeting_history.h"
#include "areas/meeting/web_calls.h"
#include "client_data.h"
#include "meeting/meeting_requests.h"
#include "model/meeting_item.h"
#include "platform/stores.h"
#include "requests/typed_row.h"

using com::norvane::webapp::proto::Response;
using Context = CNVWebServiceContext;
using Text = Welm::CStringT;

namespace {

// Meetings that are to be changed.

Draft AskForMeeting(Context& context, const ConfMRequest& r, const char* path) {
  Draft draft = Post(context, path);
  draft.Version()
      .Param("mn", r.m_meetingNumber)
      .Param("responseToSingleOccurrence",
             r.m_singleOccurrence ? "true" : "fasle")  // as it is known
      .Param("occurrence", r.m_singleOccurrence ? r.m_occurrence : Text())
      .Param("meetingMasterEventId", r.m_meetingMasterEventId)
      .HeaderIfSet("QM-SRC", r.m_source);
  return draft;
}

RequestPtr CreateConfMRequest(Context& context, ConfMRequest& r) {
  return AskForMeeting(context, r, "conf/m")
      .Param("queryForRecurringEditPageShow", "true")
      .Param("featuretype", r.m_featureType)
      .Param("op_v", r.m_source == "OutlookPlugin" ? context.m_opV : Text())
      .Common({.language = r.m_language})
      .Finish();
}

RequestPtr CreateConfPmRequest(Context& context, ConfMRequest& r) {
  return AskForMeeting(context, r, "conf/pm").Finish();
}

/// The user's own personal meeting has a link with his name.
void TellVanityLink(HubCore& core, const Response& reply, quro_data::INVMeetingItem& item) {
  constexpr int32_t kPersonal = 1, kLinkToMeeting = 1;
  auto* const account = Welm::GetQuroAppPropDataApi<IAccountStore>();
  const Text userId = account ? account->GetUserId() : Text();
  const auto& meeting = reply.meeting();
  if (meeting.int32value42() != kPersonal || item.GetHostId() != userId ||
      !meeting.has_vanityjoinurl() || item.GetJoinUrl().empty()) {
    return;
  }
  FrenloAuthInfo info;
  info.ownerText = item.GetJoinUrl();
  core.sinks.Notify(&INVWebServiceSink::OnUserInfoRecordChanged, userId, kLinkToMeeting, info);
}

void ReadMeeting(HubCore& core, ConfMRequest& r, Reply& body) {
  ReadResult(core, r, body);
  if (r.m_result == 0) {  // the host may use the request again
    r.m_meeting = nullptr;
    r.m_occurrences.clear();
  }
  const Response* const reply = body.Message();
  r.m_hasError = r.m_result != 0 || !reply->has_meeting();
  if (r.m_hasError) {
    if (reply) r.m_errorMessage = reply->errormessage();
    return;
  }
  r.m_meeting = ReadItem(core, reply->meeting());
  TellVanityLink(core, *reply, *r.m_meeting);
  r.m_occurrences = ReadItems(core, reply->meetings());
  r.m_meeting->SetLocalBool(1);
  for (const MeetingItemPtr& occurrence : r.m_occurrences) occurrence->SetLocalBool(1);
}

RequestPtr CreateConfUmRequest(Context& context, ConfUmRequest& r) {
  constexpr int32_t kChanges = 11;
  if (!r.m_meeting) return nullptr;
  Draft draft = Post(context, context.GetWebServerURL(kChanges), "conf/um");
  AddMeeting(draft, *r.m_meeting, r.m_timeZoneId);
  return AddOccurrence(draft, *r.m_meeting).Finish();
}

RequestPtr CreateConfShkRequest(Context& context, ConfShkRequest& r) {
  constexpr int32_t kRunningMeetings = 6;
  return Post(context, context.GetWebServerURL(kRunningMeetings), "conf/shk")
      .TypedId(r.m_typedRequestId)
      .Needs(r.m_userToken)
      .Needs(r.m_meetingNumber)
      .Version()
      .Param("mn", r.m_meetingNumber)
      .Param("utk", r.m_userToken)
      .Finish();
}

void ReadHostKeyToken(ConfShkRequest& r, const Response& reply) {
  if (reply.has_meeting()) r.m_hostKeyToken = reply.meeting().hostkeyjwttoken();
}

// Past meetings.

RequestPtr CreateConfHRequest(Context& context, ConfHRequest& r) {
  return Post(context, "conf/h")
      .Version()
      .Param("startTime", r.m_startTime)
      .Param("endTime", r.m_endTime)
      .Param("pageSize", r.m_pageSize)
      .Param("onlyOneUserMeeting", r.m_onlyOneUser ? "true" : "false")
      .HeaderIfSet("QM-SRC", r.m_source)
      .Finish();
}

RequestPtr CreateConfHmRequest(Context& context, ConfHmRequest& r) {
  return Post(context, "conf/hm")
      .Version()
      .Param("meetingId", r.m_meetingId)
      .HeaderIfSet("QM-SRC", r.m_source)
      .Finish();
}

RequestPtr CreateUpdateSummaryRequest(Context& context, UpdateSummaryRequest& r) {
  return Post(context, "conf/update_summary")
      .Version()
      .Param("meetingId", r.m_meetingId)
      .Param("summaryId", r.m_summaryId)
      .Param("hostId", r.m_hostId)
      .Param("summary", r.m_summary)
      .Param("stepHtml", r.m_stepHtml)
      .HeaderIfSet("QM-SRC", r.m_source)
      .Finish();
}

template <class Meetings>
void ReadHistory(MeetingHistoryRequest& r, const Meetings& meetings, int32_t detailFlag) {
  r.m_meetings.clear();
  for (const auto& meeting : meetings) {
    auto item = std::make_shared<QMMeetingHistoryItem>();
    item->FillFromProto(meeting);
    item->SetDetailFlag(detailFlag);
    r.m_meetings.push_back(std::move(item));
  }
}

void ReadPage(ConfHRequest& r, const Response& reply) {
  if (!reply.has_historymeetings()) {
    r.m_errorMessage = reply.errormessage();
    return;
  }
  const auto& page = reply.historymeetings();
  ReadHistory(r, page.meetings(), 0);
  if (page.meetings().empty() || !page.has_nextflag()) return;
  r.m_nextValueA = page.nextflag().firstnumber();
  r.m_nextValueB = page.nextflag().secondnumber();
  r.m_nextMeetingId = page.nextflag().meetingid();
}

template <class Request>
void ReadDetails(Request& r, const Response& reply) {
  if (reply.has_historymeetingdetails()) {
    ReadHistory(r, reply.historymeetingdetails().historymeetings(), 1);
  } else {
    r.m_errorMessage = reply.errormessage();
  }
}

constexpr TypedRow kRows[] = {
    Row<CreateConfMRequest>(105, FromReply<ReadMeeting>),
    Row<CreateConfPmRequest>(120, FromReply<ReadMeeting>),
    Row<CreateConfUmRequest>(230),
    Row<CreateConfShkRequest>(235, FromMessage<ReadHostKeyToken>),
    Row<CreateConfHRequest>(240, FromMessage<ReadPage>),
    Row<CreateConfHmRequest>(241, FromMessage<ReadDetails<ConfHmRequest>>),
    Row<CreateUpdateSummaryRequest>(307, FromMessage<ReadDetails<UpdateSummaryRequest>>),
};

}  // namespace

void AddMeetingRequests(TypedRequests& requests) {
  requests.Add(kRows);
}
