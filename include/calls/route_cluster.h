// Which servers keep an account.
#pragma once

#include "callbackable_entity.h"

/// The client uses these servers from then on.
struct qRouteClusterRequestEntity : NV_webservice::CallbackableEntity {
  qRouteClusterRequestEntity() { m_entityType = 50010, m_protoReply = 1; }

  Welm::CStringT m_email;  // servers see only its hash
  Welm::CStringT m_type;
};
