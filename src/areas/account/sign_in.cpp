#include "areas/account/sign_in.h"

#include <response.pb.h>

#include "areas/account/sign_in_reply.h"
#include "telemetry/quro_perfmetrics.h"

namespace {

constexpr int32_t kSignInType = 1, kSignUpType = 16;

constexpr Welm::PerfEvent kSignUpMeasure{.login =
                                             e_quro_perfmetrics_Perfmetrics_login_event_signup};

void TellSignUp(const ClassicReply& r) {
  CWelmPerfTelemetry::AddPerfTelemetryEndWithID(kSignUpMeasure, {}, r.id);
  r.hub.sinks.Notify(&INVWebServiceSink::OnSignup, r.id, r.code);
}

constexpr ClassicRow kCalls[] = {
    {.type = kSignUpType,
     .label = "signup_handler",
     .conduct = {.badStatus = Notice::After,
                 .unreadable = Notice::After,
                 .unreadableCode = 0,
                 .refused = Notice::Before},
     .tell = TellSignUp,
     .event = {.login = e_quro_perfmetrics_Perfmetrics_login_event_signup_handler}},
};

Account::PlainRace WithinRegion(Account::PlainRace ways) {
  ways.alternateRegion = false;
  return ways;
}

}  // namespace

SignIn::SignIn(Account& account) : m_account(account) {
  AddCalls(account.hub, kCalls);
  account.hub.completions.Add(kSignInType, [&account](Account::CHttpRequest& request, bool failed) {
    ReadSignIn(account, request, failed);
  });
  account.hub.ReadActivation = [&account](Account::CHttpRequest& request, bool failed) {
    return ReadSignIn(account, request, failed);
  };
}

int SignIn::Signup(const Text& firstName, const Text& lastName, const Text& email, const Text&,
                   const Text&, Text& requestId, const Text& birthday) {
  const bool isSent = Submit(m_account.hub, requestId,
                             Post(m_account.hub.context, "user/c", kSignUpType)
                                 .Version()
                                 .Param("firstName", firstName)
                                 .Param("lastName", lastName)
                                 .Param("email", email)
                                 .Param("birthday", birthday));
  if (isSent) CWelmPerfTelemetry::AddPerfTelemetryStartWithID(kSignUpMeasure, {}, requestId);
  return isSent;
}

void SignIn::SetLpVOpVValues(const LpVOpVValues_s& values) {
  m_account.hub.context.m_lpV = values.lpV;
  m_account.hub.context.m_opV = values.opV;
}

// The ways to sign in.

SignIn::PlainRace SignIn::Ways(const Text& server) const {
  PlainRace ways = kAllWays;
  ways.proxyUrl = server;
  return ways;
}

SignIn::PlainRace SignIn::Everywhere(const Text& server) const {
  constexpr int32_t kHeadStartMs = 1500;
  PlainRace ways = Ways(server);
  for (const Text& further : m_account.furtherServers) {
    ways.extraParts.push_back({kHeadStartMs, WithHttps(further)});
  }
  return ways;
}

SignInPlace SignIn::At(const Text& server, const Text& roomEmail) {
  CNVWebServiceContext& context = m_account.hub.context;
  return {context, FillLoginDeviceParams(context, roomEmail), server};
}

int SignIn::Race(Text& requestId, const PlainRace& ways, const Account::RequestMaker& make) {
  const auto done = [&account = m_account](Account::CHttpRequest& request, bool failed) {
    ReadSignIn(account, request, failed);
  };
  if (!m_account.Race(requestId, ways, make, done)) return 0;
  m_account.EndSignIn();
  return 1;
}

int SignIn::Login(const Text& email, const Secret& password, const Text& domain,
                  const Text& roomEmail, int32_t fromSignUp, Text& requestId) {
  return Race(requestId, Ways(domain), [&](const Text& server) {
    return CreateLoginRequest(At(server, roomEmail), email, password, fromSignUp != 0);
  });
}

int SignIn::LoginQuroWithToken(const Secret& token, const Text& roomEmail, Text& requestId,
                               const Text& domain, QuroSnsType type) {
  return Race(requestId, Everywhere(domain), [&](const Text& server) {
    return CreateLoginWithTokenRequest(At(server, roomEmail), token, type);
  });
}

int SignIn::LoginQuroWithPhone(const LoginPhoneParams_s& params, Text& requestId) {
  return Race(requestId, Ways(),
              [&](const Text& server) { return CreateLoginWithPhoneRequest(At(server), params); });
}

int SignIn::LoginWithOAuthToken(const NV_webservice::OAuthLoginParams_s& params, Text& requestId) {
  return Race(requestId, Everywhere(), [&](const Text& server) {
    return CreateLoginWithOAuthTokenRequest(At(server), params);
  });
}

int SignIn::Login(const QHLoginParam_s& params, Text& requestId) {
  return Race(requestId, Ways(), [&](const Text& server) {
    return CreateQHLoginRequest(m_account.hub.context, params, server);
  });
}

int SignIn::LoginWithFB(const Secret& accessToken, const Text& domain, Text& requestId,
                        int32_t agreed, const Text& roomEmail, const Secret& launchToken,
                        const Secret& codeVerifier) {
  return Race(requestId, WithinRegion(Everywhere(domain)), [&](const Text& server) {
    return CreateLoginWithFBRequest(At(server, roomEmail), {accessToken, launchToken, codeVerifier},
                                    agreed != 0);
  });
}

int SignIn::LoginWithGoogleWithOAuth(const Secret& accessToken, const Text& email,
                                     const Text& roomEmail, Text& requestId, int32_t agreed,
                                     const Text& domain, const Secret& launchToken,
                                     const Secret& codeVerifier) {
  return Race(requestId, WithinRegion(Everywhere(domain)), [&](const Text& server) {
    return CreateLoginWithGoogleRequest(
        At(server, roomEmail), {accessToken, launchToken, codeVerifier}, email, agreed != 0);
  });
}

int SignIn::LoginWithSSOToken(const Secret& token, Text& requestId, const Text& roomEmail,
                              const Secret& launchToken, const Secret& codeVerifier,
                              const Text& domain) {
  return Race(requestId, Everywhere(domain), [&](const Text& server) {
    return CreateLoginWithSSOTokenRequest(At(server, roomEmail), {token, launchToken, codeVerifier},
                                          {});
  });
}

int SignIn::LoginWithASToken(const Secret& token, Text& requestId) {
  return Race(requestId, Ways(), [&](const Text& server) {
    return CreateLoginWithSSOTokenRequest(At(server), {}, token);
  });
}

int SignIn::LoginWithDeviceID(const Text& deviceId, Text& requestId) {
  return Race(requestId, WithinRegion(Ways()), [&](const Text&) {
    SignInPlace place = At({});
    place.device.deviceId = deviceId;
    return CreateLoginWithDeviceIDRequest(place);
  });
}

int SignIn::LoginMicrosoft(const Secret& token, Text& requestId) {
  return Race(requestId, Ways(),
              [&](const Text& server) { return CreateLoginMicrosoftRequest(At(server), token); });
}
