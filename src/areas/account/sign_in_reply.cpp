#include "areas/account/sign_in_reply.h"

#include <response.pb.h>

#include <algorithm>

#include "areas/account/profile.h"
#include "areas/account/second_factor.h"
#include "areas/account/sign_in_data.h"
#include "areas/account/sign_out.h"
#include "areas/account/signed_in_profile.h"
#include "client_data.h"
#include "httprequest/own_domains.h"
#include "httprequest/transfer_log.h"
#include "httprequest/url_parts.h"
#include "model/options.h"
#include "platform/log.h"
#include "platform/stores.h"
#include "records/sign_in_proto.h"
#include "requests/access_keys.h"
#include "requests/private_texts.h"
#include "requests/shared_parts.h"
#include "telemetry/metrics_names.h"

using com::norvane::webapp::proto::Response;
using com::norvane::webapp::proto::UserProfile;
using CHttpRequest = Account::CHttpRequest;
using Secret = Welm::CSensitiveStringT;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

enum ServerCode : int32_t {
  kGood = 0,
  kClientId2Wanted = 210,
  kFlagged = 407,
  kUnknownAccount = 1006,
  kApprovalWanted = 1245,
  kNoClientId2 = 5006,
};

// Once more, with what the server has asked for.

void SendWithNextTick(Account& account, RequestPtr request) {
  if (account.hub.client) {
    account.hub.client->AddPendingRequest(std::move(request), qNet::kForNextTick);
  }
}

/// The first attempt has shown only a hash of the address. False when it has shown the address
/// itself, or when there is no other way. `named` is the account's server, if the reply names one.
bool LoginQuroStep2(Account& account, const CHttpRequest& request, const Text& named = {}) {
  const Text email = request.GetResponseOptions().text;
  Text scheme, host, path, query;
  if (email.empty() ||
      !NV_webservice::httprequest::SplitURL(request.GetURL(), scheme, host, path, query)) {
    return false;
  }
  Text server = named;
  if (server.empty()) {
    server = account.hub.context.GetDomainRecord(0).webDomain;
    if (server.empty()) server = account.hub.context.GetWebServerURL();
    // The product's servers and a customer's own one learn no passwords from each other: the same
    // one is asked again.
    using NV_webservice::httprequest::IsOwnDomainURL;
    if (!IsOwnDomainURL(request.GetURL()) || !IsOwnDomainURL(server)) server.clear();
  }
  RequestPtr again = request.Clone();
  if (!server.empty()) {
    again->SetURL((server.Find("https://") < 0 ? "https://" : "") + server + "/" + path + "?" +
                  query);
  }
  again->RemoveParam("hemail");
  again->AddParam("email", email);
  again->EnableGzip({});
  Welm::Log(Welm::LogLevel::Info, "[CNVWebService::LoginQuroStep2], retry with new url: ",
            NV_webservice::httprequest::MaskURL(again->GetURL()));
  SendWithNextTick(account, std::move(again));
  return true;
}

// What the reply says, beside what its list of fields can tell.

void ReadTokens(Account& account, const CHttpRequest& request, const Response& reply,
                LoginResult_s& r) {
  Text google, googleRefresh, facebook;
  Take(reply.keyvaloptions54(), {{"google_access_token", google},
                                 {"google_refresh_token", googleRefresh},
                                 {"facebook_access_token", facebook},
                                 {"client_otp_token", account.signIn.otpToken},
                                 {"client_otp_notify_token", account.signIn.notifyToken}});
  r.googleAccessToken = Unseal(google, request.GetSessionKey());
  r.googleRefreshToken = Unseal(googleRefresh, request.GetSessionKey());
  r.facebookAccessToken = Unseal(facebook, request.GetSessionKey());
}

void ReadOptions(const Response& reply, LoginResult_s& r) {
  Text maySwitch, twName = "tw";
  Take(reply.keyvaloptions54(), {{"brandingDomain", r.brandingDomain},
                                 {"enableClientSwitchAccount", maySwitch},
                                 {"enable_qualtrics_feedback", r.enableQualtricsFeedback},
                                 {"login_options", r.loginOptions},
                                 {"minimum_version", r.minimumVersion},
                                 {"policy_content", r.policyContent},
                                 {"quro_url_pattern", r.quroUrlPattern},
                                 {"s2j_account_name", r.s2jAccountName},
                                 {"s2j_email_domain", r.s2jEmailDomain},
                                 {"tw_name", twName},
                                 {"url_reset_password_for_client", r.urlResetPasswordForClient}});
  r.enableClientSwitchAccount = maySwitch == "1";
  r.twName = twName == "tw_zh" || twName.empty();
  for (const auto& option : reply.keyvaloptions54()) {
    if (option.key() != "s2j_options" || !option.has_val()) continue;
    r.s2jOptions = option.val();
    r.s2jOptionsEnabled = option.int32value3() == 0;
  }
  Take(reply.keyvaloptions75(), {{"1", r.secondOption1}, {"2", r.secondOption2}});
  ReadPrivacyOptions(reply, r.showPrivacyWindow, r.privacyDocumentUrl, r.tocDocumentUrl);
}

void ReadSecondFactors(const Response& reply, LoginResult_s& r) {
  const int64_t kinds = reply.multifactorauth().mfatypes();
  r.mfaMethod0 = kinds & 1;
  r.mfaMethod1 = kinds >> 1 & 1;
  r.mfaMethod2 = kinds >> 2 & 1;
  r.mfaMethod3 = kinds >> 3 & 1;
  r.mfaMethod4 = kinds >> 4 & 1;
}

void ReadLinkPattern(HubCore& hub, const Response& reply) {
  if (!reply.has_workflowproto()) return;
  const auto& workflow = reply.workflowproto();
  hub.user.linkPattern = workflow.boolvalue1() ? workflow.shareurlregularexpr() : std::string();
}

void ReadDomains(HubCore& hub, const CHttpRequest& request, const Response& reply) {
  ServerDomainInfo domains;
  ProxyDomainInfo_s proxyDomains;
  hub.ApplyServerDomainFromResponse(&request, reply, 0, domains);
  hub.OnProxyDomainReceived(request, reply, 0, proxyDomains);
}

/// Links of the product's own sites only.
void CheckErrorLink(LoginResult_s& r) {
  if (!NV_webservice::httprequest::IsOwnDomainURL(r.readableErrorLink)) r.readableErrorLink.clear();
}

void ReadCaptcha(Account& account, const Response& reply) {
  const auto& captcha = reply.client_recapcha();
  if (captcha.has_recapcha_image_url()) account.captcha.image.url = captcha.recapcha_image_url();
  if (captcha.has_recapcha_audio_url()) account.captcha.audio.url = captcha.recapcha_audio_url();
}

// What the profile in it says.

/// Under which passphrases the local databases are kept.
void ReadPassphrases(const UserProfile& profile, CLocaldbPassphraseMgr& passphrases) {
  const auto isWhole = [](const auto& key) { return key.has_key() && key.has_version(); };
  const auto entry = [](const auto& key) {
    return quro_data::PassphraseEntry{key.version(), key.key()};
  };
  if (profile.has_boolvalue182()) passphrases.m_hasCurrent = profile.boolvalue182();
  if (isWhole(profile.serverkey())) passphrases.m_current = entry(profile.serverkey());
  if (profile.serverkeys().empty()) return;
  passphrases.m_entries.clear();
  for (const auto& key : profile.serverkeys()) {
    if (isWhole(key)) passphrases.m_entries.push_back(entry(key));
  }
}

void ReadKeyService(const UserProfile& profile, User& user) {
  if (!profile.has_e2ekmsinfo()) return;
  auto* const stored = Welm::GetQuroAppPropDataApi<IAccountStore>();
  user.keyService = {.url = profile.e2ekmsinfo().serviceurl(),
                     .token = stored ? stored->GetKeyServiceToken() : Secret(),
                     .refreshToken = stored ? stored->GetKeyServiceRefreshToken() : Secret()};
}

/// How many characters a search for contacts takes.
void ReadSearchLengths(HubCore& hub, const UserProfile& profile) {
  hub.user.shortestSearch = profile.messengeroptions().int32value11();
  hub.user.longestSearch = profile.messengeroptions().int32value12();
}

void ReadProfile(HubCore& hub, const CHttpRequest& request, const Response& reply,
                 LoginResult_s& r) {
  constexpr int32_t kSSO = 101;
  const UserProfile& profile = reply.profile();
  LoginProfile::Read(profile, r);
  Take(profile.keyvaloptions67(), {{"oauth_nickname", r.oauthNickname},
                                   {"workspace_mobile_portal_appid", r.workspaceMobilePortalAppId},
                                   {"secondVanityUrl", r.secondVanityUrl}});
  if (profile.has_billingstatus()) r.billingStatus = profile.billingstatus().status();
  if (profile.int32value7() == kSSO) r.webToken = reply.qurotoken();
  r.profile = MakeSignedInProfile(reply);
  ReadBranding(profile, r.brandingBackgroundUrl, r.brandingQhpBackgroundUrl);
  if (!hub.context.Trusts(request)) return;
  ReadPassphrases(profile, hub.user.passphrases);
  ReadKeyService(profile, hub.user);
  ReadSearchLengths(hub, profile);
  if (hub.client && profile.has_opclientoptions()) {
    hub.client->SetRunnerOptions(uint32_t(profile.opclientoptions()));
  }
}

/// Of what is to be paid, the server only says that there is news.
void AskForBills(Account& account, const Response& reply) {
  const auto& bills = reply.billingexpirecheckproto();
  if (bills.creditexpirebilling()) AskForOption(account, "CreditExpireBilling");
  if (bills.invoiceoverduebilling()) AskForOption(account, "InvoiceOverdueBilling");
}

void ReadMeeting(const Response& reply, LoginResult_s& r) {
  if (!reply.has_meeting()) return;
  LoginMeeting::Read(reply.meeting(), r);
  r.meetingFlag53 = reply.meeting().int32value53() == 1;
  r.meetingFlag116 = reply.meeting().int64value116() & 1;
}

// What it changes.

/// False when a sink has signed the user out meanwhile.
bool TakeKeys(HubCore& hub, const CHttpRequest& request, const Response& reply) {
  if (reply.result() == kUnknownAccount) {
    // Emptied, not replaced: they know since when calls wait for a new one.
    for (CQuroSessionMemo& key : hub.user.keys) key.Set({}, {});
    hub.user.keyService = {};
    return true;
  }
  const AccessKeys keys = TakeAccessKeys(hub, request, reply);
  if (!hub.user.Owns(request)) return false;
  if (keys.eltLifetime) hub.session.SetMemo(kForcedSignOutMemo, {}, keys.eltLifetime);
  return true;
}

// What the sinks hear.

void TellFailure(HubCore& hub, const CHttpRequest& request, bool failed, LoginResult_s& r) {
  const int32_t status = request.GetHttpStatus();
  const bool isAnswered = !failed && status == 200;
  r.result = isAnswered ? ResultCode::kUnreadable : CodeOfTransfer(request, failed);
  hub.sinks.Notify(&Sink::OnLoginResult, r);
  if (failed) return;
  hub.sinks.Notify(&Sink::OnRequestIssue, request.GetURL(),
                   isAnswered ? Sink::kUnreadable : Sink::kRefused, status);
}

/// A later one has signed somebody in.
void TellOvertaken(HubCore& hub, const CHttpRequest& request) {
  constexpr int32_t kCancelled = 100'009'000;
  LoginResult_s r;
  r.requestId = qNet::ReportedId(request);
  r.result = kCancelled;
  hub.sinks.Notify(&Sink::OnLoginResult, r);
}

void TellResult(HubCore& hub, const CHttpRequest& request, const Response& reply,
                LoginResult_s& r) {
  const bool isFlagged = reply.int32value8() != 0;
  if (isFlagged && r.result == kGood) r.result = kFlagged;
  hub.sinks.Notify(&Sink::OnLoginResult, r);
  if (!hub.user.Owns(request)) return;  // a sink has signed out
  if (isFlagged) {
    hub.sinks.Notify(&Sink::OnReplyFlag, 0);
  } else {
    hub.sinks.Notify(&Sink::OnLoginReplyHandled);
  }
}

/// The host begins the first measure when the user signs in, and ends the second.
void NoteReply(const Account& account, const CHttpRequest& request) {
  constexpr const char *kStatusTag = "2", *kPlaceTag = "7";
  const bool isFurther = std::ranges::any_of(account.furtherServers, [&](const Text& server) {
    return request.GetURL().find(server) != Text::npos;
  });
  CWelmPerfTelemetry::AddPerfTelemetryEndWithID(
      {.login = e_quro_perfmetrics_Perfmetrics_login_event_app_login},
      {{kStatusTag, std::to_string(request.GetHttpStatus())}, {kPlaceTag, isFurther ? "2" : "1"}},
      {});
  CWelmPerfTelemetry::AddPerfTelemetryStartWithID(
      {.login = e_quro_perfmetrics_Perfmetrics_login_event_prepare_xmpp_signon_handler}, {}, {});
}

void LogReply(const Response& reply, const LoginResult_s& r) {
  Welm::Log(Welm::LogLevel::Info, "[CNVWebService::RequestDoneForLogin] user info is NULL? ",
            !reply.has_profile(), " result: ", r.result, " alt host size is:", r.altHosts.size(),
            " Col region list is:", r.colocationRegions.size(), ", microServiceEndpoint: ",
            NV_webservice::httprequest::MaskURL(reply.microserviceendpoint()));
  if (!r.policyContent.empty()) {
    Welm::Log(Welm::LogLevel::Info, "[Network Policy], length: ", r.policyContent.size());
  }
}

void NoteEnd(HubCore& hub, const CHttpRequest& request, bool failed) {
  constexpr int32_t kSignIn = 2;
  hub.events.Add(
      kSignIn,
      " RequestDoneForLogin; URL:" + NV_webservice::httprequest::MaskURL(request.GetURL()) +
          ";RequestID:" + request.GetRequestID() + ";OverTime:" + std::to_string(failed) +
          ";Status:" + std::to_string(request.GetHttpStatus()));
}

}  // namespace

void BeginStay(Account& account, CHttpRequest& request, const Response& reply) {
  User& user = account.hub.user;
  // The host may have brought back the session of somebody whom no sign-in has told. Also a reply
  // that wants a second factor puts another in his place.
  const bool isRestored = !account.hub.session.GetMemo(kWebSessionMemo).m_value.IsEmpty();
  if (account.signedInId.empty() && isRestored) account.signedInId = user.id;
  if (reply.result() != kGood || !reply.has_profile()) return;
  const Text id = reply.profile().id();
  const bool isSomebodyElse = !account.signedInId.empty() && account.signedInId != id;
  if (isSomebodyElse) request.m_number = ForgetUser(account);
  if (!user.Owns(request)) return;  // a sink has signed out
  CNVWebServiceContext& context = account.hub.context;
  if (context.Trusts(request)) context.Announce(request.GetAnsweredURL());
  account.EndSignIn();
  user.signIn = request.m_number;
  user.keys[kWebSessionMemo].m_refreshRunning = 0;   // an earlier renewal comes too late
  if (account.signedInId != id) user.webToken = {};  // the reply may bring none
  account.signedInId = id;
}

void RememberUser(User& user, const Response& reply) {
  if (!reply.has_profile()) return;
  user.id = reply.profile().id();
  user.accountId = reply.profile().accountid();
  if (reply.result() != kGood) return;
  // The reply to a new password may bring none. His session still needs the one he has.
  if (!reply.qurotoken().empty()) user.webToken = reply.qurotoken();
  const std::string* const path =
      FindOption(reply.profile().keyvaloptions67(), "quromailSetupPath");
  if (path) user.quromailSetupPath = *path;
}

bool ReadSignIn(Account& account, CHttpRequest& request, bool failed) {
  constexpr auto kEvent = e_quro_perfmetrics_Perfmetrics_login_event_app_login_handler;
  const CWelmPerfTelemetryEventWStack scope("webservice", MetricsLoginEventToString(kEvent),
                                            {.login = kEvent});
  NoteReply(account, request);
  HubCore& hub = account.hub;
  if (request.m_number < account.signOut) return false;
  if (hub.user.HasSignedInSince(request)) {
    TellOvertaken(hub, request);
    return false;
  }
  Reply body(request, failed);
  // In the clear, anybody may have answered.
  const Response* const reply = hub.context.Trusts(request) ? body.GoodMessage() : nullptr;
  if (reply) BeginStay(account, request, *reply);
  if (!hub.user.Owns(request)) return false;
  NoteEnd(hub, request, failed);
  CQuroSessionMemo& session = hub.session.GetMemo(kWebSessionMemo);
  // To whoever is signed in, a server stays a stranger until it has signed him in, too, and what it
  // says changes nothing for him.
  if (!session.m_value.IsEmpty()) request.SetAnnouncedHosts(hub.context.GetAnnouncedHosts());
  const bool isAboutUser = hub.context.Trusts(request);
  if (isAboutUser) session.m_state = CQuroSessionMemo::kNone;
  if (isAboutUser && reply) TakeServerTime(*reply);  // by which its cookies end
  hub.OnHttpRequestFinished(request, failed);

  LoginResult_s r;
  r.requestId = qNet::ReportedId(request);
  if (failed || !reply) {
    TellFailure(hub, request, failed, r);
    return false;
  }

  const int32_t result = r.result = reply->result();
  const bool isUnknown = result == kUnknownAccount || (result == kGood && !reply->has_profile());
  ReadPublicKey(hub, *reply);
  if (result == kClientId2Wanted && SendWithClientId2(hub, request)) return true;
  if (result == kUnknownAccount && LoginQuroStep2(account, request)) return true;
  if (result) hub.sinks.Notify(&Sink::OnRequestIssue, request.GetURL(), Sink::kRefused, result);
  if (!hub.user.Owns(request)) return false;  // a sink has signed out
  if (result == kClientId2Wanted) {
    r.result = kNoClientId2;
    hub.sinks.Notify(&Sink::OnLoginResult, r);
    return false;
  }

  FromProtoToData(*reply, static_cast<LoginResultData&>(r));
  CheckErrorLink(r);
  ReadTokens(account, request, *reply, r);
  ReadSecondFactors(*reply, r);
  if (isAboutUser) ReadLinkPattern(hub, *reply);
  ReadDomains(hub, request, *reply);
  if (!hub.user.Owns(request)) return false;  // a sink has signed out
  if (isUnknown && result == kGood) {
    if (LoginQuroStep2(account, request, reply->serverdomain().webdomain())) return true;
    Welm::Log(Welm::LogLevel::Info,
              "[CNVWebService::RequestDoneForLogin] login quro with plain email error");
    r.result = kUnknownAccount;
    hub.sinks.Notify(&Sink::OnLoginResult, r);
    return false;
  }

  if (reply->servertime() > 0) r.serverTime = reply->servertime();
  ReadOptions(*reply, r);
  ReadHosts(*reply, r);
  ReadMeeting(*reply, r);
  ReadCaptcha(account, *reply);
  if (reply->has_profile()) ReadProfile(hub, request, *reply, r);
  LogReply(*reply, r);

  if (isAboutUser) {
    RememberUser(hub.user, *reply);
    for (HubService* service : hub.services) service->ServerSettings(*reply, false);
    if (!TakeKeys(hub, request, *reply)) return false;
    AskForBills(account, *reply);
  }
  if (result == kApprovalWanted) AskWhetherApproved(account, kPollIntervalMs);
  if (isAboutUser) TellConnection(hub, request, *reply);
  if (hub.user.Owns(request)) TellResult(hub, request, *reply, r);
  return false;
}
