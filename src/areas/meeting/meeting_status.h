// What is known of a meeting before it is started or joined, and of the people in it.
#pragma once

#include "core/hub_core.h"
#include "web_service_meeting_api.h"

class MeetingStatus : public virtual INVWebServiceMeetingAPI, public virtual IMeetingUsers {
 public:
  using Text = Welm::CStringT;

  explicit MeetingStatus(HubCore& core);

  bool GetMeetingObject(const Text& meetingId, const Text& meetingNumber, Text& requestId) override;
  bool GetMeetingStatus(const JoinMeetingParams_s& params, Text& requestId) override;
  bool MeetingStatusCheck(const Text& meetingId, Text& requestId) override;
  bool StartMeeting(const Text& meetingId, Text& requestId) override;

  /// The first one that the host names stays the hub's user.
  bool SetUserRecord(const UserRecord_s& user) override;
  bool GetUserInfo(const Text& userId, Text& requestId) override;

 private:
  void ReadStatus(NV_webservice::httprequest::CHttpRequest& request, bool failed);

  HubCore& m_core;
};
