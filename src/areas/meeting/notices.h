// Tells the web service what happens in a meeting, and proves by SMS who takes part.
#pragma once

#include "core/hub_core.h"
#include "meeting/notices.h"

class MeetingNotices : public virtual IMeetingNotices {
 public:
  explicit MeetingNotices(HubCore& core);

  bool ConfNotify(const ConfNotifyParams_s& params, Text& requestId) override;
  bool UpdateMeetingTopic(const UpdateMeetingTopicParams_s& params, Text& requestId) override;
  bool ReqSMSVerifyCode(const SMSCodeParams_s& params, Text& requestId) override;
  bool VerifySMSCode(const SMSCodeParams_s& params, Text& requestId) override;

 private:
  HubCore& m_core;
};
