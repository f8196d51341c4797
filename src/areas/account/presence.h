#pragma once

#include "account/presence.h"
#include "core/hub_core.h"

class Presence : public virtual IPresence {
 public:
  explicit Presence(HubCore& hub);

  bool SubscribePresenceToQpns(const PresenceSubscribeParams_s& params, const Text& server,
                               const Text& resource, const Text& jid) override;
  bool SendPresPolicyToQpns(const PresPolicy_s& policy, const Text& server, const Text& resource,
                            const Text& jid, Text& requestId) override;
  bool GetPresPolicyFromQpns(const Text& server, const Text& resource, const Text& jid,
                             Text& requestId) override;

 private:
  HubCore& m_hub;
};
