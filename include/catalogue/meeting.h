// What is asked about a meeting. The answer stands in the same record.
#pragma once

#include <vector>

#include "base_request.h"

struct MeetingInviteeItem {
  int32_t m_kind = 0;  // 0 to 3
  Welm::CStringT m_displayName;
  Welm::CStringT m_picUrl;
  Welm::CStringT m_userId;
  bool m_flag = false;
  Welm::CStringT m_email;
};

struct ConfInviteesRequest : BaseRequest {
  ConfInviteesRequest() : BaseRequest(110) {}

  Welm::CStringT m_meetingNumber;
  Welm::CSensitiveStringT m_token;
  int64_t m_occurrenceTime = 0;
  Welm::CStringT m_meetingMasterEventId;

  std::vector<MeetingInviteeItem> m_invitees;
};

struct ConfSubscribeRequest : BaseRequest {
  ConfSubscribeRequest() : BaseRequest(111) {}

  Welm::CStringT m_meetingNumber;
  int64_t m_occurrenceTime = 0;
  Welm::CStringT m_meetingMasterEventId;
};
