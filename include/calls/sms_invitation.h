// An invitation to a running meeting by text message.
#pragma once

#include "callbackable_entity.h"
#include "records/meeting_calls.h"

struct qInviteToCallBySMSRequestEntity : NV_webservice::CallbackableEntity, SmsInvitationText {
  qInviteToCallBySMSRequestEntity() { m_entityType = 50006, m_protoReply = 1; }

  Welm::CStringT m_uid;
  Welm::CStringT m_aid;
  int64_t m_meetingNumber = 0;
  Welm::CSensitiveStringT m_token;

  Welm::CStringT m_messageId;
};
