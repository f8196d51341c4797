#include "areas/account/sign_in_requests.h"

#include <algorithm>

#include "core/constants.h"
#include "httprequest/own_domains.h"
#include "platform/machine.h"
#include "platform/stores.h"
#include "requests/private_texts.h"
#include "web_service_host_app.h"

using Context = CNVWebServiceContext;
using Secret = Welm::CSensitiveStringT;
using Text = Welm::CStringT;

namespace {

constexpr int32_t kSignIn = 1;  // the type of these requests

enum Way : int32_t {
  kFacebook = 0,
  kGoogle = 2,
  kPhone = 11,
  kOAuth = 24,
  kMicrosoft = 27,
  kDevice = 97,
  kPassword = 100,
  kSSO = 101,
};

/// By which servers see whether the host's lists of countries and regions are theirs.
void AddListHashes(Draft& draft) {
  auto* const store = Welm::GetQuroAppPropDataApi();
  if (!store) {
    draft.Param("adc_hash", "0");
    return;
  }
  const Text hash = store->Read("com.conf.availabledailincountry.hash");
  const bool hasCountries =
      !hash.empty() && !store->Read("com.conf.availabledailincountry.allcountries").empty();
  draft.Param("adc_hash", hasCountries ? hash : "0")
      .Param("jmr_hash", store->Read("com.conf.joinmeetingregion.allregions.hash"));
}

/// The host may take its object back with any of these calls.
void AddHost(Draft& draft, INVWebServiceHostApp* const& host) {
  if (!host) return;
  Text token, resource, name;
  host->GetDmToken(token);
  if (host) host->GetImResValue(resource);
  if (host) host->GetDeviceName(name);
  draft.Param("dm-token", Secret(token))
      .HeaderIfSet("imres", resource)
      .Param("needJoinMeetingPolicy", host && host->NeedJoinMeetingPolicy() ? "1" : "")
      .Param("deviceName", name);
}

Draft SignInTo(const SignInPlace& at, int32_t way) {
  const Text server = at.server.empty() ? at.context.GetWebServerURL() : at.server;
  Draft draft = Post(at.context, server, "login", kSignIn);
  draft.Query("stype", way)
      .With(&Context::AddServerKeyVersionParams)
      .Version()
      .Param("cdv", Welm::GetDisplayVersion())
      .Param("lp_v", at.context.m_lpV)
      .Param("op_v", at.context.m_opV);
  AddCommonLoginParams(draft, at);
  return draft;
}

Draft& AddTokens(Draft& draft, const SignInTokens& tokens) {
  draft.RefuseIf(tokens.AreMissing()).Param("accesstoken", tokens.access);
  if (tokens.launch.IsEmpty() || tokens.codeVerifier.IsEmpty()) return draft;
  return draft.Param("launch_token", tokens.launch).Param("code_verifier", tokens.codeVerifier);
}

}  // namespace

LoginDeviceParams_s FillLoginDeviceParams(Context& context, const Text& roomEmail) {
  LoginDeviceParams_s device{.roomEmail = roomEmail};
  const auto& host = context.m_pAppInstance;  // may be taken back with any of these calls
  if (host) host->GetLoginDeviceTexts(device.pn, device.deviceId);
  if (host) device.deviceId = host->GetDeviceId();
  if (host) device.hashMacAddress = host->GetMacAddressHash();
  return device;
}

Draft& AddCommonLoginParams(Draft& draft, const SignInPlace& at) {
  Text system, hardware;
  bool is64Bit;
  Welm::GetOSVersion(system, is64Bit);
  Welm::GetDeviceHardware(hardware);
  AddListHashes(draft);
  AddHost(draft, at.context.m_pAppInstance);
  return draft.Param("cid", at.context.GetClientGUID())
      .Param("pn", at.device.pn)
      .Param("deviceId", at.device.deviceId)
      .Param("roomEmail", at.device.roomEmail)
      .Param("hash_macaddress", at.device.hashMacAddress)
      .Param("hwfingerprint", at.context.GetDeviceID())
      .Param("timezone", Welm::GetCurrentTimeZone())
      .Param("osVersion", system)
      .Param("deviceHardware", hardware)
      .HeaderIfSet("QM-WEBVIEW", Welm::GetWebViewVersion())
      .With(&Context::AddClientID2Header)
      .With(&Context::AddFreeUserStorageParam);
}

Text MidOf(const Context& context) {
  Text mid;
  if (context.m_pAppInstance) context.m_pAppInstance->GetMidValue(mid);
  return mid;
}

Text ServerForSSO(Context& context, const Text& server) {
  const Text chosen = server.empty() ? context.GetWebServerURL() : server;
  const bool isGovernment = NV_webservice::httprequest::IsGovDomainURL(chosen);
  return isGovernment ? g_GovernmentWebHost.Url() : chosen;
}

/// The address itself stays here, until the server doesn't know its hash.
RequestPtr CreateLoginRequest(const SignInPlace& at, const Text& email, const Secret& password,
                              bool fromSignUp) {
  RequestPtr request = SignInTo(at, kPassword)
                           .Param("hemail", HashOfEmail(email))
                           .Param("mid", MidOf(at.context))
                           .Secret("password", password)
                           .Param("fr", fromSignUp ? "signup" : "")
                           .Finish();
  if (request) request->EnableGzip({.text = email});
  return request;
}

RequestPtr CreateLoginWithTokenRequest(const SignInPlace& at, const Secret& token,
                                       QuroSnsType type) {
  constexpr int32_t kOwnKinds[] = {0, 11, 24, 28, 101};
  const bool hasKind = std::ranges::find(kOwnKinds, type) != std::end(kOwnKinds);
  return SignInTo(at, hasKind ? type : kPassword)
      .Param("accesstoken", token)
      .Param("mid", MidOf(at.context))
      .Finish();
}

RequestPtr CreateLoginWithSSOTokenRequest(const SignInPlace& at, const SignInTokens& tokens,
                                          const Secret& asToken) {
  SignInPlace place = at;
  place.server = ServerForSSO(at.context, at.server);
  Draft draft = SignInTo(place, kSSO);
  draft.Param("mid", MidOf(at.context));
  return asToken.IsEmpty() ? AddTokens(draft, tokens).Finish()
                           : draft.Param("astoken", asToken).Finish();
}

RequestPtr CreateLoginWithFBRequest(const SignInPlace& at, const SignInTokens& tokens,
                                    bool agreed) {
  Draft draft = SignInTo(at, kFacebook);
  return AddTokens(draft, tokens)
      .Param("mid", MidOf(at.context))
      .Param("agreed", agreed ? "1" : "")
      .Finish();
}

RequestPtr CreateLoginWithGoogleRequest(const SignInPlace& at, const SignInTokens& tokens,
                                        const Text& email, bool agreed) {
  Draft draft = SignInTo(at, kGoogle);
  return AddTokens(draft, tokens)
      .Param("email", email)
      .Param("mid", MidOf(at.context))
      .Param("agreed", agreed ? "1" : "")
      .Finish();
}

RequestPtr CreateLoginMicrosoftRequest(const SignInPlace& at, const Secret& token) {
  return SignInTo(at, kMicrosoft).Needs(token).Secret("accesstoken", token).Finish();
}

/// The phone is that of the other service.
RequestPtr CreateLoginWithOAuthTokenRequest(const SignInPlace& at,
                                            const NV_webservice::OAuthLoginParams_s& p) {
  SignInPlace place = at;
  place.device.pn = p.pn;
  return SignInTo(place, kOAuth)
      .RefuseIf(p.snsType != kOAuth)
      .Needs(p.idToken)
      .Param("_qs", p.qsToken)
      .Param("id_tk", p.idToken)
      .Param("openid", p.openId)
      .Param("accesstoken", p.accessToken)
      .Param("stype", int32_t(kOAuth))
      .Param("smscode", p.smsCode)
      .Param("appid", p.appId)
      .Param("birthday", p.birthday)
      .Finish();
}

RequestPtr CreateLoginWithPhoneRequest(const SignInPlace& at,
                                       const ISignIn::LoginPhoneParams_s& p) {
  return SignInTo(at, kPhone)
      .Needs(p.phoneNumber)
      .RefuseIf(p.smsCode.empty() && p.password.IsEmpty())
      .Carries(p.smsCode)
      .Param("lpn", p.phoneNumber)
      .Param("lcc", p.countryCode)
      .Param("smscode", p.smsCode)
      .Param("birthday", p.birthday)
      .Secret("password", p.password)
      .Finish();
}

RequestPtr CreateLoginWithDeviceIDRequest(const SignInPlace& at) {
  return SignInTo(at, kDevice).Needs(at.device.deviceId).Param("mid", MidOf(at.context)).Finish();
}

RequestPtr CreateLoginWithMFACodeRequest(const SignInPlace& at, const MFALoginParams_s& p) {
  constexpr const char* kTypes[] = {"", "1", "2", "2", "3"};
  const bool isKnown = p.mfaType >= 0 && p.mfaType < int32_t(std::size(kTypes));
  return SignInTo(at, kPassword)
      .Param("mfa_token", p.mfaToken)
      .Param("mfa_code", p.mfaCode)
      .Param("mfa_type", isKnown ? kTypes[p.mfaType] : "")
      .Param("mid", MidOf(at.context))
      .Finish();
}

RequestPtr CreateLoginWithOTPCodeRequest(const SignInPlace& at, const Secret& code,
                                         const Secret& token) {
  return SignInTo(at, kPassword)
      .Needs(code)
      .Needs(token)
      .Param("otp_code", code)
      .Param("otp_token", token)
      .Finish();
}

RequestPtr CreateQHLoginRequest(Context& context, const QHLoginParam_s& p, const Text& server) {
  constexpr int32_t kRoomSystem = 1;
  return Post(context, server.empty() ? context.GetWebServerURL() : server, "login", kSignIn)
      .RefuseIf(p.loginType != kRoomSystem)
      .Needs(p.deviceId)
      .Query("stype", int32_t(kPassword))
      .VersionQuery()
      .Query("cdv", Escaped(Welm::GetDisplayVersion()))
      .With(&Context::AddServerKeyVersionParams)
      .Param("cid", context.GetClientGUID())
      .Param("deviceId", p.deviceId)
      .Finish();
}
