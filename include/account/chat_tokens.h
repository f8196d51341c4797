// The tokens by which the chat service and the service of push notifications know the user.
#pragma once

#include <cstdint>

#include "platform/text.h"

class IChatTokens {
 public:
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;
  virtual ~IChatTokens() = default;

  /// Each of these takes the present token.
  virtual bool RefreshQpnsToken(const Secret& token, Text& requestId) = 0;
  virtual bool MM_RefreshXmppToken(const Secret& token, Text& requestId) = 0;
  virtual bool MM_RevokeXmppToken(const Secret& token, Text& requestId) = 0;
  /// The user's phone gets no notifications any more.
  virtual bool UnregisterQpnsMobile(const Text& server, const Text& resource, const Text& user,
                                    Text& requestId) = 0;
};

class IChatTokensSink {
 public:
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;
  virtual ~IChatTokensSink() = default;

  virtual void OnRefreshQpnsToken(const Text& /*id*/, int32_t /*code*/, const Secret& /*token*/) {}
  virtual void OnMMRefreshXmppToken(const Text& /*id*/, int32_t /*code*/, const Secret& /*token*/) {
  }
  virtual void OnMMRevokeXmppToken(const Text& /*id*/, int32_t /*code*/) {}
  virtual void OnUnregisterQpnsMobile(const Text& /*id*/, int32_t /*code*/) {}

  // What comes with a new token of the chat service.

  virtual void OnQpnsNotifyUrl(const Text& /*url*/, int32_t /*code*/) {}
  /// The first and the second word of the profile's options.
  virtual void OnXmppTokenProfileValues(int64_t /*option*/, int64_t /*option2*/) {}
};
