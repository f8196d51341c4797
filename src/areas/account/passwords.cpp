#include "areas/account/passwords.h"

#include <response.pb.h>

#include "areas/account/sign_in_data.h"
#include "areas/account/sign_in_reply.h"
#include "areas/account/signed_in_profile.h"
#include "records/sign_in_proto.h"
#include "requests/access_keys.h"
#include "serialize/record.h"

using com::norvane::webapp::proto::Response;
using Sink = INVWebServiceSink;

namespace {

constexpr int32_t kActivation = 37, kForgotten = 38, kNewPassword = 39;

constexpr ClassicRow kCalls[] = {
    {kActivation,
     "QWS::RDFSendActivationEmail",
     {.badStatus = Notice::After, .unreadable = Notice::After, .isSentAgain = true, .replyFlag = 0},
     TellCode<&Sink::OnSendActivationEmail>},
    {kForgotten,
     "QWS::RDFForgotPassword",
     {.badStatus = Notice::After, .unreadable = Notice::After, .replyFlag = 0},
     TellCode<&Sink::OnForgotPassword>},
};
constexpr ClassicRow kNewPasswordCall{kNewPassword,
                                      "QWS::RDFSetPassword",
                                      {.badStatus = Notice::After,
                                       .unreadable = Notice::After,
                                       .refused = Notice::After,
                                       .replyFlag = 0}};

/// The owner of the new password is signed in at once, if the reply brings his keys.
void SignIn(const ClassicReply& r) {
  HubCore& hub = r.hub;
  const Response& reply = r.message;
  LoginResult_s result;
  result.requestId = r.id;
  result.result = 0;
  result.profile = MakeSignedInProfile(reply);
  result.ssoVanityUrl = reply.ssovanityurl();
  Append(reply.althosts(), result.altHosts);
  ReadHosts(reply, result);

  // Those of the reply are gone, too, if somebody else was signed in.
  if (hub.user.cookies.empty()) hub.context.TakeOverReplyCookies(r.request);
  RememberUser(hub.user, reply);
  const AccessKeys keys = TakeAccessKeys(hub, r.request, reply);
  if (!hub.user.Owns(r.request)) return;  // a sink has signed out
  if (!keys.qak.IsEmpty()) hub.sinks.Notify(&Sink::OnWebSessionIDChanged, keys.qak);
  if (hub.user.Owns(r.request)) hub.sinks.Notify(&Sink::OnLoginResult, result);
}

}  // namespace

Passwords::Passwords(Account& account) : m_hub(account.hub) {
  AddCalls(m_hub, kCalls);
  m_hub.completions.Add(kNewPassword, [&account](Account::CHttpRequest& request, bool failed) {
    Judge(account.hub, kNewPasswordCall, request, failed, [&](const ClassicReply& r) {
      TellCode<&Sink::OnSetPassword>(r);
      if (r.code != 0 || r.hub.user.HasSignedInSince(request)) return;
      if (!r.hub.context.Trusts(request)) return;  // in the clear, anybody may have answered
      BeginStay(account, request, r.message);
      if (r.hub.user.Owns(request)) SignIn(r);  // else a sink has signed out
    });
  });
}

bool Passwords::SendActivationEmail(const Text& firstName, const Text& lastName, const Text& email,
                                    Text& requestId) {
  return Submit(m_hub, requestId,
                AskWebServer(m_hub, "user/send_activation", kActivation)
                    .Param("firstName", firstName)
                    .Param("lastName", lastName)
                    .Param("email", email));
}

bool Passwords::ForgotPassword(const Text& email, Text& requestId) {
  return Submit(m_hub, requestId,
                AskWebServer(m_hub, "user/forgotpwd", kForgotten).Param("email", email));
}

bool Passwords::SetPassword(int32_t isReset, const Text& email, const Secret& password,
                            const Secret& code, const Text& firstName, const Text& lastName,
                            Text& requestId) {
  return Submit(m_hub, requestId,
                AskWebServer(m_hub, "user/setpwd", kNewPassword)
                    .Param("email", email)
                    .Param("password", password)
                    .Param("code", code)
                    .Param("firstName", firstName)
                    .Param("lastName", lastName)
                    .Param("type", isReset ? "reset" : "set"));
}
