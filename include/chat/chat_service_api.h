// Between the host and the service of chat messages: whose requests carry a token of the host's,
// and are signed with a secret of the host's.
#pragma once

#include "base_request.h"

/// The host's side.
class IXmppMicroServiceSink {
 public:
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;

  virtual ~IXmppMicroServiceSink() = default;
  virtual void GetXmsToken(Secret& token) = 0;
  virtual void GetXmsSecret(Secret& secret) = 0;
  /// The service refuses the present one. Returns whether a new one was asked for, under that id;
  /// then `OnTokenRenewResult` or `OnSecretRenewResult` must follow.
  virtual bool RenewXmsToken(Text& renewalId) = 0;
  virtual bool RenewXmsSecret(const BaseRequest& refused, Text& renewalId) = 0;
  /// The running meeting doesn't know its participant any more.
  virtual void OnMeetingChatUnauthorized() {}
};

/// The module's side.
class IXmppMicroService {
 public:
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;

  virtual ~IXmppMicroService() = default;
  /// Requests that were refused are sent again, or fail.
  virtual void OnSecretRenewResult(bool isNew) = 0;
  virtual void OnTokenRenewResult(bool isNew) = 0;
  /// Where requests about the chat of the running meeting go, and who asks there.
  virtual void SetMeetingChatContext(const Text& meetingNumber, const Secret& userToken,
                                     const Secret& meetingToken, const Text& server) = 0;
};
