#include "areas/meeting/meetings.h"

#include <response.pb.h>

#include "areas/meeting/web_calls.h"
#include "model/meeting_item.h"
#include "platform/capabilities.h"

using com::norvane::webapp::proto::MeetingProto;
using com::norvane::webapp::proto::Response;
using NV_webservice::httprequest::CHttpRequest;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

enum Type : int32_t {
  kList = 3,
  kSchedule = 4,
  kEdit = 11,
  kDelete = 12,
  kEnd = 13,
  kPreSchedule = 23,
  kListChannel = 889,
};

constexpr int64_t kNoTime = -1;

}  // namespace

// Lists.

static Draft& AddList(Draft& draft, MeetingListResult_s list, int32_t flag) {
  constexpr int32_t kPageSize = 500;
  list.inverseFlag = flag == 0;
  return draft.Version()
      .Param("pageSize", kPageSize)
      .Param("onlyFixTime", list.listKind == kOnlyFixedTime ? "true" : "")
      .Param("onlyNoFixTime", list.listKind == kOnlyWithoutTime ? "true" : "")
      .Keep(std::move(list));
}

bool Meetings::ListMeeting(int64_t startTime, int64_t endTime, Text& id, int32_t flag,
                           int32_t listKind, const Text& tag, const Text& source) {
  Draft draft = ToWeb(m_core, kList, "conf/list");
  AddList(draft, {.listKind = listKind, .tag = tag}, flag)
      .RefuseIf(startTime == kNoTime)
      .Param("startTime", startTime)
      .HeaderIfSet("QM-SRC", source);
  if (startTime < endTime) draft.Param("endTime", endTime);
  return Submit(m_core, id, draft);
}

bool Meetings::ListChannelMeeting(int64_t startTime, Text& id, const Text& channelId,
                                  int32_t channelType, const Text& userId, int32_t flag,
                                  int32_t listKind, const Text& tag) {
  Draft draft = ToWeb(m_core, kListChannel, "conf/cm");
  AddList(draft, {.listKind = listKind, .tag = tag}, flag)
      .Param("channelId", channelId)
      .Param("channelType", channelType ? 1 : 0)
      .Param("userId", userId);
  if (startTime != kNoTime) draft.Param("startTime", startTime);
  return Submit(m_core, id, draft);
}

template <auto operation>
static void TellList(const ClassicReply& r) {
  auto list = Kept<MeetingListResult_s>(r.request);
  if (r.message.has_meetings()) {
    const auto& meetings = r.message.meetings();
    list.items = ReadItems(r.hub, meetings);
    list.listValue3 = meetings.int64value3();
    list.totalCount = meetings.has_meetingcount() ? int32_t(meetings.meetingcount())
                                                  : int32_t(meetings.meetings_size());
    if (r.code) TellIssue(r, Sink::kRefused);
  }
  r.hub.sinks.Notify(operation, r.id, r.code, list);
}

// Schedules and changes.

/// Without this capability, servers schedule in the older way.
static void HideCapability(CHttpRequest& request) {
  constexpr uint32_t kNewSchedules = 9;
  const Text name = "QM-CAP",
             others = WithoutCapability(qNetUtils_GetDefaultClientCap(), kNewSchedules);
  request.AddHeaderEx(name + ": " + others, name, others, 0);
}

bool Meetings::ScheduleMeeting(quro_data::INVMeetingItem* item, const Text& timeZoneId, Text& id) {
  if (!item) return false;
  item->SetTimezone(timeZoneId);
  Draft draft = ToWeb(m_core, kSchedule, "conf/c");
  RequestPtr request = AddMeeting(draft, *item, timeZoneId)
                           .HeaderIfSet("x-qm-client-src", item->GetClientSource())
                           .Finish();
  if (request && !item->GetClientCapBit8()) HideCapability(*request);
  return Submit(m_core, id, std::move(request));
}

bool Meetings::EditMeeting(quro_data::INVMeetingItem* item, const Text& timeZoneId, Text& id) {
  if (!item) return false;
  item->SetTimezone(timeZoneId);
  Draft draft = ToWeb(m_core, kEdit, "conf/u");
  AddMeeting(draft, *item, timeZoneId).HeaderIfSet("x-qm-client-src", item->GetClientSource());
  return Submit(m_core, id, AddOccurrence(draft, *item));
}

/// Rules of a company may forbid the meeting.
static int32_t CodeOrBlocked(const ClassicReply& r) {
  constexpr int32_t kForbidden = 403, kBlocked = 5026;
  Text action;
  const bool isBlocked = r.request.GetHttpStatus() == kForbidden &&
                         r.request.GetResponseHeader("X-SecurityControl-Action", action) &&
                         action.CompareNoCase("Block") == 0;
  return isBlocked ? kBlocked : r.code;
}

static void TellVanityUrl(const ClassicReply& r) {
  constexpr int32_t kLinkToMeeting = 1;
  if (r.message.profile().vanityurl().empty()) return;
  FrenloAuthInfo info;
  info.ownerText = r.message.profile().vanityurl();
  r.hub.sinks.Notify(&Sink::OnUserInfoRecordChanged, Text(r.message.profile().id()), kLinkToMeeting,
                     info);
}

static ScheduleMeetingResult_s ReadScheduled(const ClassicReply& r) {
  ScheduleMeetingResult_s result;
  if (r.message.has_meeting()) {
    result.item = ReadItem(r.hub, r.message.meeting());
    const bool isSeries = result.item->GetMeetingField20() == kRecurring;
    if (isSeries) result.occurrences = ReadItems(r.hub, r.message.meetings());
  } else {
    result.hasError = 1;
    result.errorMessage = r.message.errormessage();
  }
  return result;
}

static void TellScheduled(const ClassicReply& r) {
  if (!r.isReadable) {
    return r.hub.sinks.Notify(&Sink::OnScheduleMeetingDone, r.id, CodeOrBlocked(r), nullptr);
  }
  TellVanityUrl(r);
  const ScheduleMeetingResult_s result = ReadScheduled(r);
  const int32_t code = result.item ? 0 : r.code ? r.code : ResultCode::kIncomplete;
  r.hub.sinks.Notify(&Sink::OnScheduleMeetingDone, r.id, code, &result);
}

static void TellEdited(const ClassicReply& r) {
  if (!r.isReadable) {
    return r.hub.sinks.Notify(&Sink::OnEditMeetingDone, r.id, CodeOrBlocked(r), nullptr);
  }
  TellVanityUrl(r);
  const ScheduleMeetingResult_s result = ReadScheduled(r);
  r.hub.sinks.Notify(&Sink::OnEditMeetingDone, r.id, r.code, &result);
}

bool Meetings::PreSchedule(uint32_t count, Text& id) {
  return Submit(m_core, id,
                ToWeb(m_core, kPreSchedule, "conf/pre").Version().ParamIfSet("cnt", count));
}

/// Meetings that nobody could join are left out.
static void TellPrepared(const ClassicReply& r) {
  std::vector<MeetingItemPtr> items;
  for (const MeetingProto& meeting : r.message.meetings().meetings()) {
    auto item = std::make_shared<CNVMeetingItem>(&r.hub);
    if (r.code == 0 && item->ReadFromProto(meeting, true)) items.push_back(std::move(item));
  }
  if (r.isReadable && r.code == 0 && items.empty()) TellIssue(r, Sink::kUnreadable);
  r.hub.sinks.Notify(&Sink::OnPreScheduleDone, r.id, r.code, items);
}

// Ends and deletions.

bool Meetings::EndMeeting(const Text& ids, Text& id) {
  return Submit(m_core, id, ToWeb(m_core, kEnd, "conf/end").Needs(ids).Version().Param("ids", ids));
}

/// `name` is that of the parameter with the meeting's number.
static RequestPtr CreateDeleteRequest(HubCore& core, const char* path, const char* name,
                                      const DeleteMeetingParams_s& p) {
  return ToWeb(core, kDelete, path)
      .RefuseIf(p.meetingNumber == 0)
      .Version()
      .Param(name, p.meetingNumber)
      .Param("meetingMasterEventId", p.meetingMasterEventId)
      .HeaderIfSet("x-qm-client-src", p.clientSource)
      .HeaderIfSet("QM-SRC", p.requestSource)
      .Keep(p)
      .Finish();
}

bool Meetings::DeleteMeeting(Text& id, const DeleteMeetingParams_s& params) {
  RequestPtr request = CreateDeleteRequest(m_core, "conf/d", "id", params);
  if (request && params.occurrence) {
    request->AddParam("occurrence", std::to_string(params.occurrence));
  }
  if (request && params.requestSource == "OutlookPlugin") {
    request->AddParam("op_v", m_core.context.m_opV);
  }
  return Submit(m_core, id, std::move(request));
}

bool Meetings::DeleteMeetingByNumber(Text& id, const DeleteMeetingParams_s& params) {
  return Submit(m_core, id, CreateDeleteRequest(m_core, "conf/pd", "mn", params));
}

static void TellDeleted(const ClassicReply& r) {
  auto record = Kept<DeleteMeetingParams_s>(r.request);
  int64_t number = 0, occurrence = 0;
  if (r.message.meeting().has_meetingnumber()) {
    number = record.meetingNumber = r.message.meeting().meetingnumber();
    occurrence = record.occurrence;
  }
  if (r.isReadable && r.code == 0 && !r.message.has_meeting()) TellIssue(r, Sink::kRefused);
  r.hub.sinks.Notify(&Sink::OnDeleteMeetingDone, r.id, r.code, number, record.originTag,
                     occurrence);
  r.hub.sinks.Notify(&Sink::OnDeleteMeetingRecordDone, r.id, r.code, record);
}

bool Meetings::IsUIDeleteMeetingReqPending(int64_t meetingNumber, int64_t occurrence) {
  if (!meetingNumber || !m_core.client) return false;
  bool isPending = false;
  const auto isMeant = [&](const CHttpRequest& request) {
    const auto record = Kept<DeleteMeetingParams_s>(request);
    return request.m_type == kDelete && record.meetingNumber == meetingNumber &&
           record.occurrence == occurrence &&
           (record.originTag.CompareNoCase("ImChannel") == 0 ||
            record.originTag.CompareNoCase("UIDelete") == 0);
  };
  m_core.client->VisitRunningRequests(
      [&](const CHttpRequest& request) { return isPending = isMeant(request); });
  // What waits for a new session goes on waiting.
  m_core.client->FlushPendingRequests(qNet::kForSession, false, [&](const CHttpRequest& request) {
    isPending |= isMeant(request);
    return false;
  });
  return isPending;
}

// Who reads what.

constexpr Conduct kLists{
    .badStatus = Notice::After, .unreadable = Notice::Before, .isSentAgain = true};
constexpr Conduct kEnds{.badStatus = Notice::After,
                        .movedCode = kMoved,
                        .unreadable = Notice::Before,
                        .unreadableCode = 0,
                        .isSentAgain = true};
constexpr Conduct kSchedules{.badStatus = Notice::After,
                             .movedCode = kMoved,
                             .unreadable = Notice::Before,
                             .unreadableCode = ResultCode::kIncomplete,
                             .isSentAgain = true,
                             .replyFlag = 0,
                             .flagFirst = true};
constexpr Conduct kPrepares{.readsAnyStatus = true,
                            .movedCode = kMoved,
                            .unreadable = Notice::Before,
                            .refused = Notice::Before,
                            .isSentAgain = true,
                            .replyFlag = 0,
                            .flagFirst = true};
constexpr Conduct kChanges{.readsAnyStatus = true,
                           .movedCode = kMoved,
                           .unreadable = Notice::Before,
                           .unreadableCode = 0,
                           .refused = Notice::Before,
                           .isSentAgain = true};

constexpr ClassicRow kCalls[] = {
    {kList, "NVWS::RDFListMeeting", kLists, TellList<&Sink::OnListMeetingDone>},
    {kListChannel, "NVWS::RDFListChannelMeeting", kLists,
     TellList<&Sink::OnListChannelMeetingDone>},
    {kSchedule, "NVWS::RDFScheduleMeeting", kSchedules, TellScheduled, &Response::has_meeting},
    {kPreSchedule, "NVWS::RDFPreSchedule", kPrepares, TellPrepared},
    {kEnd, "NVWS::RDFEndMeeting", kEnds, TellCode<&Sink::OnEndMeetingDone>},
    {kDelete, "NVWS::RDFDeleteMeeting", kChanges, TellDeleted},
};

/// The body of a forbidden change says nothing about meetings.
constexpr ClassicRow kEditCall{kEdit, "NVWS::RDFEditMeeting", kChanges, TellEdited,
                               &Response::has_meeting};
constexpr ClassicRow kForbiddenEditCall{kEdit, "NVWS::RDFEditMeeting", {}, TellEdited};

Meetings::Meetings(HubCore& core) : m_core(core) {
  AddCalls(core, kCalls);
  core.completions.Add(kEdit, [&core](CHttpRequest& request, bool failed) {
    constexpr int32_t kForbidden = 403;
    const bool isForbidden = request.GetHttpStatus() == kForbidden;
    Judge(core, isForbidden ? kForbiddenEditCall : kEditCall, request, failed);
  });
}
