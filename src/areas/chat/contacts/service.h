// The contact service. Hosts ask it with typed requests.
#pragma once

#include "core/hub_core.h"

class ContactService : public TypedRequestService {
 public:
  explicit ContactService(HubCore& core);

  RequestPtr BuildRequest(BaseRequest& typed) override;
  void ReadReply(BaseRequest& typed, Reply& reply) override;

 private:
  const Welm::CStringT& Server() const;

  HubCore& m_core;
};
