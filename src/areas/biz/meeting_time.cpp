#include "biz/meeting_time.h"

#include <polling.pb.h>

#include "areas/biz/biz_row.h"
#include "platform/json.h"

using com::norvane::webapp::proto::PollingResponse;
using Welm::Take;
using namespace NV_webservice::httprequest;

namespace {

RequestPtr AskForTime(HubCore& core, const qExtendMeetingRequestEntity& r, const char* path) {
  return ToWebServer(core, kPost, path, kMeetingServer)
      .Param("utk", r.m_utk)
      .Param("mn", r.m_meetingNumber)
      .HeaderIfSet("imak", r.m_imak)
      .Finish();
}
RequestPtr AskExtend(HubCore& core, const qExtendMeetingRequestEntity& r) {
  return AskForTime(core, r, r.m_basicPlus ? "conf/basicplus/extend" : "conf/ppm/extend");
}
RequestPtr AskCancelExtend(HubCore& core, const qExtendMeetingRequestEntity& r) {
  return AskForTime(core, r, r.m_basicPlus ? "conf/basicplus/cancel" : "conf/ppm/cancel");
}
void ReadExtend(qExtendMeetingRequestEntity& r, const Json::Value& reply) {
  Take(reply, {{"errorCode", r.m_errorCodeValue},
               {"status", r.m_status},
               {"errorMessage", r.m_errorMessage}});
}

RequestPtr AskForceBreak(HubCore& core, const qForceBreakRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_url).Param("qak", r.m_qak).Finish();
}

RequestPtr AskElapseTime(HubCore& core, const qMeetAppGetElapseTimeRequestEntity& r) {
  Draft draft = ToOwnDomain(core, kPost, r.m_pollingServer, "polling/getElapseTime");
  if (!r.m_pid.empty()) draft.Query("pid", Escaped(r.m_pid));
  if (!r.m_tk.IsEmpty()) draft.Query("tk", Escaped(r.m_tk.View()));
  return draft.Param("utk", r.m_utk).Finish();
}
void ReadElapseTime(qMeetAppGetElapseTimeRequestEntity& r, const PollingResponse& reply) {
  if (reply.pollings_size() != 1) return;
  r.m_pollingId = reply.pollings(0).pollingid();
  r.m_elapseTime = reply.pollings(0).elapsetime();
}

RequestPtr AskStar(HubCore& core, const qStarPollRequestHandler& r, const char* path) {
  return ToOwnDomain(core, kPost, r.m_pollingServer, path)
      .Segment(AsGiven(r.m_pollPathId))
      .Path("v2")
      .Query("tk", AsGiven(r.m_tk.View()))
      .Json(Welm::ObjectOf({{"surveyId", r.m_surveyId},
                            {"fromModule", std::to_string(r.m_fromModule)},
                            {"utk", r.m_utk.Reveal()}}))
      .Finish();
}
RequestPtr AskStarPoll(HubCore& core, const qStarPollRequestHandler& r) {
  return AskStar(core, r, "client/rest/poll/star_poll");
}
RequestPtr AskUnStarPoll(HubCore& core, const qStarPollRequestHandler& r) {
  return AskStar(core, r, "client/rest/poll/unstar_poll");
}
void ReadStar(qStarPollRequestHandler& r, const Json::Value& reply) {
  Take(reply, {{"status", r.m_status},
               {"errorCode", r.m_errorCodeValue},
               {"errorMessage", r.m_errorMessage},
               {"result", r.m_result}});
}

constexpr BizRow kRows[] = {
    Row<AskExtend, ReadExtend>(BizOperation::ExtendMeeting, kReadsFailures | kNeedsBody),
    Row<AskCancelExtend, ReadExtend>(BizOperation::CancelExtendMeeting,
                                     kReadsFailures | kNeedsBody),
    Row<AskForceBreak>(BizOperation::ForceBreak),
    Row<AskElapseTime, ReadElapseTime>(BizOperation::MeetAppGetElapseTime, kNoSessionCheck),
    Row<AskStarPoll, ReadStar>(BizOperation::StarPoll),
    Row<AskUnStarPoll, ReadStar>(BizOperation::UnStarPoll),
};

}  // namespace

const std::span<const BizRow> g_timeCalls = kRows;
