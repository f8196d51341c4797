// What the module tells the host. Each area has a part of its own, which this one joins. Every
// operation has a default, so that a sink overrides only what it wants to know. All calls come on
// the host thread: with its ticks, and some from within an operation, such as a sign-out. So
// call no operation while you hold a lock that a sink takes. `code` is 0 for success, else one of
// result_codes.h or the server's own.
#pragma once

#include <cstdint>

#include "account/account_info.h"
#include "account/buddy_invitation.h"
#include "account/certificate_request.h"
#include "account/chat_tokens.h"
#include "account/contact_search.h"
#include "account/country_codes.h"
#include "account/location_and_storage.h"
#include "account/lookup.h"
#include "account/navigation.h"
#include "account/oauth.h"
#include "account/passwords.h"
#include "account/phone_binding.h"
#include "account/picture.h"
#include "account/presence.h"
#include "account/profile.h"
#include "account/profile_edits.h"
#include "account/qr_codes.h"
#include "account/second_factor.h"
#include "account/session_keys.h"
#include "account/sign_in.h"
#include "account/sign_out.h"
#include "chat/chat_files_api.h"
#include "client/client_services.h"
#include "client/log_api.h"
#include "meeting/meetings.h"
#include "meeting/notices.h"
#include "meeting/recordings.h"
#include "meeting/rooms.h"
#include "platform/text.h"
#include "result_codes.h"

struct ProxyDomainInfo_s;
struct ServerDomainInfo;
struct SessionTokenSet_s;

class INVWebServiceSink : public IAccountInfoSink,
                          public IAccountLookupSink,
                          public IBuddyInvitationSink,
                          public ICertificateRequestSink,
                          public IChatFilesSink,
                          public IChatTokensSink,
                          public IClientServicesSink,
                          public IContactSearchSink,
                          public ICountryCodesSink,
                          public ILocationAndStorageSink,
                          public ILogSink,
                          public IMeetingNoticesSink,
                          public IMeetingsSink,
                          public INavigationSink,
                          public IOAuthSink,
                          public IPasswordsSink,
                          public IPhoneBindingSink,
                          public IPictureSink,
                          public IPresenceSink,
                          public IProfileEditsSink,
                          public IProfileSink,
                          public IQrCodesSink,
                          public IRecordingsSink,
                          public IRoomsSink,
                          public ISecondFactorSink,
                          public ISessionKeysSink,
                          public ISignInSink,
                          public ISignOutSink {
 public:
  virtual ~INVWebServiceSink() = default;

  /// At the start. Sinks may change both texts, and nothing comes of it.
  virtual void OnClientTexts(Welm::CStringT& /*first*/, Welm::CStringT& /*second*/) {}

  /// Servers have announced who serves what: `inMeeting` 1 for a meeting, 0 for the account.
  virtual void OnServerDomainInfo(int32_t /*inMeeting*/, const ServerDomainInfo& /*info*/) {}

  virtual void OnProxyDomainInfo(int32_t /*inMeeting*/, const ProxyDomainInfo_s& /*info*/) {}

  /// The reply to a request that the host has worded itself: Base64 of the message.
  virtual void OnModuleReply(const Welm::CStringT& /*reply*/) {}
  /// A proxy wants a login. The requests that it has refused wait until the host calls
  /// UserInputUsernamePasswordForProxy, if only to cancel.
  virtual void OnProxyCredentialPrompt(const Welm::CStringT& /*host*/, int32_t /*port*/,
                                       const Welm::CStringT& /*description*/) {}
  /// Proxies are known again after the network has changed; state 0: it is up.
  virtual void OnProxyDetectionDone(int32_t /*networkState*/) {}

  enum RequestIssue : int32_t {
    kRedirected = 2,
    kNoConnection = 3,  // time has run out
    kRefused = 4,       // by status or result code; 0: the server can't be reached
    kUnreadable = 5,    // the reply
  };
  virtual void OnRequestIssue(const Welm::CStringT& /*url*/, int32_t /*issue*/, uint32_t /*code*/) {
  }

  /// A server has set its flag in the reply to a sign-in (0) or to joining a meeting.
  virtual void OnReplyFlag(int32_t /*value*/) {}

  // The web session.

  virtual void OnWebSessionIDChanged(const Welm::CSensitiveStringT& /*id*/) {}
  /// A request for a new id has left; this is the old one.
  virtual void OnWebSessionRefreshSent(const Welm::CSensitiveStringT& /*id*/) {}
  /// What came of it. Code 1134: the time has come to sign the user out.
  virtual void OnWebSessionTokens(int32_t /*code*/, const SessionTokenSet_s& /*tokens*/,
                                  const Welm::CSensitiveStringT& /*fileReadQak*/) {}
  virtual void OnKeyServiceTokens(const Welm::CSensitiveStringT& /*token*/,
                                  const Welm::CSensitiveStringT& /*refreshToken*/) {}

  /// Returns the value for the next sink; the host gives `kind` its meaning.
  virtual int64_t FilterValue(int32_t /*kind*/, int64_t value) { return value; }
};
