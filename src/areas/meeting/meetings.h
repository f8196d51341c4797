// Lists, schedules, changes and ends the user's meetings.
#pragma once

#include "core/hub_core.h"
#include "web_service_meeting_api.h"

class Meetings : public virtual INVWebServiceMeetingAPI {
 public:
  explicit Meetings(HubCore& core);

  bool ListMeeting(int64_t startTime, int64_t endTime, Text& requestId, int32_t flag,
                   int32_t listKind, const Text& tag, const Text& source) override;
  bool ListChannelMeeting(int64_t startTime, Text& requestId, const Text& channelId,
                          int32_t channelType, const Text& userId, int32_t flag, int32_t listKind,
                          const Text& tag) override;
  bool ScheduleMeeting(quro_data::INVMeetingItem* item, const Text& timeZoneId,
                       Text& requestId) override;
  bool EditMeeting(quro_data::INVMeetingItem* item, const Text& timeZoneId,
                   Text& requestId) override;
  bool PreSchedule(uint32_t count, Text& requestId) override;
  bool EndMeeting(const Text& ids, Text& requestId) override;
  bool DeleteMeeting(Text& requestId, const DeleteMeetingParams_s& params) override;
  bool DeleteMeetingByNumber(Text& requestId, const DeleteMeetingParams_s& params) override;
  bool IsUIDeleteMeetingReqPending(int64_t meetingNumber, int64_t occurrence) override;

 private:
  HubCore& m_core;
};
