#include "areas/account/second_factor.h"

#include <response.pb.h>

#include "areas/account/sign_in_reply.h"
#include "areas/account/sign_in_requests.h"
#include "model/options.h"
#include "platform/machine.h"

using com::norvane::webapp::proto::Response;
using Context = CNVWebServiceContext;
using Sink = INVWebServiceSink;

namespace {

enum Type : int32_t {
  kSmsCode = 517,
  kMfaCode = 520,
  kOtpResend = 539,
  kNotifyResend = 619,
  kNotifyConfirm = 620,
  kNotifyToOtp = 621,
  kNotifyAnswer = 623,
};

/// All of these belong to a sign-in, and say where it comes from.
Draft AskFor(Context& context, const char* path, int32_t type) {
  Draft draft = Post(context, path, type);
  draft.Version().Param("cdv", Welm::GetDisplayVersion());
  return draft;
}
Draft AskFromDevice(Context& context, const char* path, int32_t type) {
  Draft draft = AskFor(context, path, type);
  AddCommonLoginParams(draft, {context, FillLoginDeviceParams(context)});
  return draft;
}

void TellConfirmed(const ClassicReply& r) {
  Welm::CStringT resetPasswordUrl;
  const std::string* const url = FindOption(r.message.keyvaloptions54(), "reset_pwd_url");
  if (url) resetPasswordUrl = *url;
  r.hub.sinks.Notify(&Sink::OnRequestOtpNotificationConfirm, r.id, r.code, resetPasswordUrl);
}

constexpr ClassicRow kCalls[] = {
    {kSmsCode, "SendSMSCodeForLogin", kQuiet, TellCode<&Sink::OnSendSMSCodeForLogin>},
    {kMfaCode, "MFACode", kQuiet, TellCode<&Sink::OnMFACode>},
    {kOtpResend, "ResendOTPCode", kQuiet, TellCode<&Sink::OnRequestResendOTPCode>},
    {kNotifyResend, "ResendOTPNotification", kQuiet,
     TellCode<&Sink::OnRequestResendOTPNotification>},
    {kNotifyConfirm, "OtpNotificationConfirm", kQuiet, TellConfirmed},
};
constexpr ClassicRow kAnswerCall{kNotifyAnswer, "CheckOtpNotifyRespond", kQuiet,
                                 TellCode<&Sink::OnRequestCheckOtpNotifyRespond>};

}  // namespace

SecondFactor::SecondFactor(Account& account) : m_account(account) {
  AddCalls(account.hub, kCalls);
  account.hub.completions.Add(*this, {{kNotifyToOtp, &SecondFactor::ReadOtpToken},
                                      {kNotifyAnswer, &SecondFactor::ReadAnswer}});
}

// Codes by message.

int SecondFactor::SendSMSCodeForLogin(const Text& countryCode, const Text& phoneNumber,
                                      Text& requestId) {
  return Submit(m_account.hub, requestId,
                AskFor(m_account.hub.context, "user/sendsms", kSmsCode)
                    .Needs(phoneNumber)
                    .Param("pn", phoneNumber)
                    .Param("cc", countryCode));
}

int SecondFactor::MFACode(const Secret& token, int32_t kind, Text& requestId) {
  return Submit(m_account.hub, requestId,
                AskFor(m_account.hub.context, "user/mfa/sendsms", kMfaCode)
                    .Needs(token)
                    .Param("mfa_token", token)
                    .Param("type", kind == 2   ? "0"
                                   : kind == 3 ? "1"
                                               : ""));
}

int SecondFactor::LoginWithMFACode(const MFALoginParams_s& params) {
  Context& context = m_account.hub.context;
  Text requestId;
  State().stopsPolling = false;
  return Submit(m_account.hub, requestId,
                CreateLoginWithMFACodeRequest({context, FillLoginDeviceParams(context)}, params));
}

// One-time passwords.

int SecondFactor::LoginWithOTPCode(const Secret& code, Text& requestId) {
  Context& context = m_account.hub.context;
  return Submit(m_account.hub, requestId,
                CreateLoginWithOTPCodeRequest({context, FillLoginDeviceParams(context)}, code,
                                              State().otpToken));
}

int SecondFactor::RequestResendOTPCode(Text& requestId) {
  return Submit(m_account.hub, requestId,
                AskFromDevice(m_account.hub.context, "user/otp/resend", kOtpResend)
                    .Needs(State().otpToken)
                    .Param("otp_token", State().otpToken));
}

// Approval by another device of the user.

void SecondFactor::SetOtpNotifyInfo(const OtpNotifyInfo_s& info) {
  OtpNotifyInfo_s& told = m_account.notification;
  told.from = info.from;
  State().stopsPolling = info.stopPolling != 0;
  if (info.code.IsEmpty()) return;
  const bool hasOwn = !State().notifyToken.IsEmpty() && State().notifyToken != told.code;
  if (!hasOwn) State().notifyToken = info.code;  // else the client itself waits for an approval
  told.code = info.code;
}

int SecondFactor::RequestOtpNotificationConfirm(int32_t allow, Text& requestId, const Secret& code,
                                                const Text& from) {
  const OtpNotifyInfo_s& told = m_account.notification;
  const Secret& known = told.code.IsEmpty() ? State().notifyToken : told.code;
  const Secret& sent = code.IsEmpty() ? known : code;
  return Submit(m_account.hub, requestId,
                AskFromDevice(m_account.hub.context, "user/otp/notify", kNotifyConfirm)
                    .Needs(sent)
                    .Param("lp_v", m_account.hub.context.m_lpV)
                    .Param("op_v", m_account.hub.context.m_opV)
                    .Param("from", from.empty() ? told.from : from)
                    .Param("code", sent)
                    .Param("action", allow ? "allow" : "deny"));
}

int SecondFactor::RequestResendOTPNotification(Text& requestId) {
  return Submit(m_account.hub, requestId,
                AskFromDevice(m_account.hub.context, "user/otp/notify/resend", kNotifyResend)
                    .Needs(State().notifyToken)
                    .Param("code", State().notifyToken));
}

int SecondFactor::VerifyOtpNotifyByCode() {
  StopOtpNotifyPolling();
  return Submit(m_account.hub, State().tokenId,
                AskFromDevice(m_account.hub.context, "user/otp/notify/verify_via_otp", kNotifyToOtp)
                    .Method(NV_webservice::httprequest::kGet)
                    .Needs(State().notifyToken)
                    .Query("code", AsGiven(State().notifyToken.View())));
}

void SecondFactor::ReadOtpToken(CHttpRequest& request, bool failed) {
  m_account.hub.OnHttpRequestFinished(request, failed);
  Reply reply(request, failed);
  const Response* const message = reply.GoodMessage();
  if (!message || request.GetRequestID() != State().tokenId) return;  // of another sign-in
  Take(message->keyvaloptions54(), {{"client_otp_token", State().otpToken}});
}

bool AskWhetherApproved(Account& account, int32_t delayMs) {
  SignInState& state = account.signIn;
  RequestPtr request = AskFromDevice(account.hub.context, "login/otp/ask", kNotifyAnswer)
                           .Needs(state.notifyToken)
                           .Param("code", state.notifyToken)
                           .Finish();
  if (request) request->SetDelay(delayMs);
  return Submit(account.hub, state.pollId, std::move(request));
}

/// An approval brings what a sign-in brings. Without an answer, the question is asked again.
void SecondFactor::ReadAnswer(CHttpRequest& request, bool failed) {
  constexpr int32_t kApproved = 0, kNoAnswerYet = 1246;
  if (!m_account.hub.user.Owns(request)) return;
  Judge(m_account.hub, kAnswerCall, request, failed);

  const auto& params = request.GetRequestInfo().params;
  const auto token = params.find("code");
  const bool hasToken = token != params.end() && State().notifyToken == Secret(token->second);
  // Another device may have asked since, with a token of its own.
  const bool isPresent = hasToken || request.GetRequestID() == State().pollId;
  Reply reply(request, failed);
  const Response* const message = reply.GoodMessage();
  if (!message || !isPresent) return;
  if (message->result() == kApproved) ReadSignIn(m_account, request, false);
  if (message->result() == kNoAnswerYet) AskAgain(request);
}

void SecondFactor::AskAgain(const CHttpRequest& request) {
  constexpr int32_t kMostRepetitions = 300;
  const bool isStopped = std::exchange(State().stopsPolling, false);
  if (isStopped || request.GetCloneCount() > kMostRepetitions) return;
  RequestPtr again = request.Clone();
  m_account.hub.context.RenewCommonHeaders(*again);
  again->SetDelay(kPollIntervalMs);
  Submit(m_account.hub, State().pollId, std::move(again));
}
