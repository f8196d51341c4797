// Log files for those who make the client.
#pragma once

#include <vector>

#include "callbackable_entity.h"

struct qSendClientLogRequestEntity : NV_webservice::CallbackableEntity {
  qSendClientLogRequestEntity() { m_entityType = 50022; }

  Welm::CStringT m_logKind;  // "memlog", "pbxclientlog", "crashdump", "performancelog" or another
  std::vector<Welm::CStringT> m_filePaths;
  Welm::CStringT m_body;  // of the mail that brings a crash dump
};
