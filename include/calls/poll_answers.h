// Who has chosen what in a poll, so that breakout rooms can be filled by it.
#pragma once

#include <vector>

#include "callbackable_entity.h"

struct PollOptionResult_s {
  Welm::CStringT optionId;
  Welm::CStringT option;
  Welm::CStringT optionOrder;
  int32_t result = 0;
  Welm::CStringT answer;
  std::vector<Welm::CStringT> userIds;
};

struct qAssignBOBasedOnPollingRequestEntity : NV_webservice::CallbackableEntity {
  qAssignBOBasedOnPollingRequestEntity() { m_entityType = 50009; }

  Welm::CStringT m_firstId;  // both name the poll
  Welm::CStringT m_secondId;
  Welm::CSensitiveStringT m_tk;
  Welm::CSensitiveStringT m_utk;
  // 0, 2, 3, 7, 8: one choice; 1: several choices; 4, 5, 6: text.
  int32_t m_questionType = 0;
  int32_t m_questionOrder = 0;

  bool m_status = false;
  int32_t m_errorCode = 0;
  Welm::CStringT m_errorMessage;
  std::vector<PollOptionResult_s> m_results;
};
