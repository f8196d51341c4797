#pragma once

#include "account/chat_tokens.h"
#include "core/hub_core.h"

class ChatTokens : public virtual IChatTokens {
 public:
  explicit ChatTokens(HubCore& hub);

  bool RefreshQpnsToken(const Secret& token, Text& requestId) override;
  bool MM_RefreshXmppToken(const Secret& token, Text& requestId) override;
  bool MM_RevokeXmppToken(const Secret& token, Text& requestId) override;
  bool UnregisterQpnsMobile(const Text& server, const Text& resource, const Text& user,
                            Text& requestId) override;

 private:
  HubCore& m_hub;
};
