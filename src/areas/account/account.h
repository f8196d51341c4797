// What the parts of this area share: the hub, and what is known of the user who signs in.
#pragma once

#include "account/second_factor.h"
#include "core/hub_core.h"
#include "qNet/url_request_client.h"
#include "requests/classic_call.h"
#include "requests/draft.h"

/// Each sign-in begins with an empty one.
struct SignInState {
  // The second factor.
  Welm::CSensitiveStringT otpToken;
  Welm::CSensitiveStringT notifyToken;
  Welm::CStringT pollId;   // of the last question whether the sign-in was approved
  Welm::CStringT tokenId;  // of the last one for a token in place of the approval
  bool stopsPolling = false;
};

/// Signing out leaves an empty one.
struct CaptchaState {
  struct File {
    enum State { kNone, kRunning, kDone, kFailed };

    Welm::CStringT url;
    Welm::CStringT path;  // empty when there is none
    State state = kNone;
    uint32_t attempts = 0;
  };
  File image, audio;
  bool isAgain = false;    // the last answer was wrong
  bool isRefresh = false;  // the host has asked for another one
};

/// Calls of which only their own sink operation tells.
constexpr Conduct kQuiet{.unreadableCode = 5};

constexpr int32_t kGoodStatus = 200;

/// The web server wants to know the client's version with most calls.
inline Draft AskWebServer(HubCore& hub, std::string_view path, int32_t type) {
  Draft draft = Post(hub.context, path, type);
  draft.Version();
  return draft;
}

/// The same at the account's own fixed server, if there is one.
inline Draft AskAccountServer(HubCore& hub, std::string_view path, int32_t type) {
  Draft draft = Post(hub.context, hub.GetAccountServerURL(), path, type);
  draft.Version();
  return draft;
}

/// For a call of whose reply only the status counts.
template <class Operation>
void TellStatus(HubCore& hub, Operation operation, const Completions::CHttpRequest& request,
                bool failed) {
  hub.sinks.Notify(operation, request.GetRequestID(), CodeOfTransfer(request, failed));
  if (!failed && request.GetHttpStatus() != kGoodStatus) TellRefusal(hub, request);
}

/// On two ways at once, and in China also to the product's other region.
inline const qNet::IUrlRequestClientInternal::PlainRace kAllWays{
    {.alternateRegion = true, .throughProxy = true}};

/// How long the client waits between two questions whether its sign-in was approved.
constexpr int32_t kPollIntervalMs = 2000;

struct Account {
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  using PlainRace = qNet::IUrlRequestClientInternal::PlainRace;
  using RequestMaker = qNet::IUrlRequestClientInternal::RequestMaker;
  using RaceCallback = qNet::IUrlRequestClientInternal::RaceCallback;

  explicit Account(HubCore& hub) : hub(hub) {}

  /// Asks several servers the same, each with a request that `make` writes for its address; an
  /// empty one stands for the usual server. `done` reads the first reply.
  bool Race(Welm::CStringT& id, const PlainRace& ways, const RequestMaker& make,
            const RaceCallback& done);

  /// Nobody waits any more for a reply or an approval.
  void EndSignIn();

  HubCore& hub;
  Welm::CStringT signedInId;  // as a sign-in has told it, where the hub's may be the host's word
  int64_t signOut = 0;        // nobody waits for sign-ins that were written before it
  SignInState signIn;
  OtpNotifyInfo_s notification;  // of a device that wants to sign in as this user
  CaptchaState captcha;
  std::vector<Welm::CStringT> furtherServers;  // that the host knows, for sign-ins
};
