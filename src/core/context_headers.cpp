// What every request carries: languages, who asks, and the keys of the web session.
#include <algorithm>

#include "core/context.h"
#include "httprequest/request_types.h"
#include "httprequest/url_parts.h"
#include "platform/host.h"
#include "platform/machine.h"
#include "platform/settings.h"
#include "web_service_host_app.h"

namespace {

using NV_webservice::httprequest::CHttpRequest;
using NV_webservice::httprequest::HostSet;

constexpr int kRestrictedAccountPolicy = 6;
constexpr int kDeviceTagPolicy = 46;

constexpr int32_t kSecondAccessKey = 2, kNoAccessKey = 6;
constexpr int32_t kSignInType = 1, kSignUpType = 16, kMeetingStatusType = 31;

/// The choice as the number that stays with the request; 0 when it has no identity headers.
int32_t Pack(const HeaderChoice& choice) {
  if (!choice.identity) return 0;
  return 1 | choice.tokenKind << 8 | choice.meetingToken << 16;
}

HeaderChoice Unpack(int32_t flags) {
  return {.identity = flags != 0, .tokenKind = flags >> 8 & 0xFF, .meetingToken = flags >> 16 != 0};
}

struct Range {
  int32_t first, last;
};

template <size_t N>
bool IsIn(const Range (&ranges)[N], int32_t number) {
  return std::ranges::any_of(ranges,
                             [&](const Range& r) { return r.first <= number && number <= r.last; });
}

/// Requests about a running meeting go out under the meeting's own access token, if there is one.
bool PrefersMeetingToken(const CHttpRequest& request, bool isWanted) {
  constexpr Range kTypes[] = {
      {5, 6},      // unused: starting and joining
      {13, 13},    // the end
      {31, 31},    // the status
      {101, 101},  // a pairing code
      {103, 103},  // the host key
      {155, 155},  // a value kept with the meeting
      {159, 170},  // panelists, attendees, practice sessions, polls
      {204, 204},  // storage for recordings
      {511, 514},  // notices, the topic, codes by SMS
  };
  constexpr Range kOwners[] = {
      {171, 172},      // unused, as contacts at Microsoft go without our keys
      {50015, 50017},  // starting and joining
  };
  constexpr Range kTypedRequests[] = {
      {4, 5},      // an upgrade, room for a recording
      {235, 235},  // the token that makes a participant the host
      {239, 239},  // a recording
  };

  const int32_t owner = request.GetTypedRequestId();
  if (IsIn(kTypes, request.m_type) || IsIn(kOwners, owner)) return true;
  return request.m_type == NV_webservice::httprequest::kTypedRequest &&
         (isWanted || IsIn(kTypedRequests, owner));
}

/// Whoever is asked to sign the user in may know him, too: the host has chosen that server, which
/// may be a customer's own. For other requests it is a stranger until it has signed him in.
std::shared_ptr<const HostSet> HostsFor(const CHttpRequest& request,
                                        std::shared_ptr<const HostSet> announced) {
  if (request.m_type != kSignInType) return announced;
  const auto hosts = std::make_shared<HostSet>(*announced);
  hosts->insert(NV_webservice::httprequest::CertifiedHost(request.GetURL()));
  return hosts;
}

}  // namespace

void AddClientVersionHeader(CHttpRequest& request) {
  SetHeader(request, "cv", Welm::GetCurrentVersion());
}

void AddClientVersionParam(CHttpRequest& request) {
  request.AddParam("cv", Welm::GetCurrentVersion());
}

bool CNVWebServiceContext::AddCommonHeaders(CHttpRequest& request, const HeaderChoice& wanted) {
  const auto hosts = HostsFor(request, GetAnnouncedHosts());
  HeaderChoice choice = wanted;
  choice.identity &= NV_webservice::httprequest::MayKnowUser(request.GetURL(), hosts.get());
  request.m_preparedAt = std::chrono::steady_clock::now();
  request.SetHeaderFlags(Pack(choice));
  request.SetAnnouncedHosts(hosts);
  AddAcceptLanguageHeader(request, choice.language);
  AddLocaleHeader(request);
  return !choice.identity || AddClientIdentityHeaders(request, choice);
}

bool CNVWebServiceContext::RenewCommonHeaders(CHttpRequest& request) {
  if (!user.Owns(request)) return false;
  RefreshAccessKeyHeaders(request);
  return AddCommonHeaders(request, Unpack(request.GetHeaderFlags()));
}

void CNVWebServiceContext::AddAcceptLanguageHeader(CHttpRequest& request,
                                                   const Welm::CStringT& language) {
  const Welm::CStringT name = "Accept-Language";
  if (!language.empty()) return SetHeader(request, name, language);
  // A request that is sent again stays in its language.
  const auto& headers = request.GetRequestInfo().headers;
  const bool hasLanguage =
      std::ranges::any_of(headers, [&](const auto& h) { return h.name == name; });
  const std::string& ofClient = Welm::Host().language;
  if (!hasLanguage) SetHeader(request, name, ofClient.empty() ? "*" : ofClient);
}

void CNVWebServiceContext::AddLocaleHeader(CHttpRequest& request) {
  const bool isChina = m_pAppInstance && m_pAppInstance->GetLocaleRegion() == 1;
  SetHeader(request, "QM-LOCALE", isChina ? "CN" : "Def");
}

void CNVWebServiceContext::AddOriginHeader(CHttpRequest& request) {
  const bool isChina = m_pAppInstance && m_pAppInstance->GetOriginRegion() == 1;
  SetHeader(request, "QM-ORIGIN", isChina ? "CN" : "US");
}

bool CNVWebServiceContext::AddClientIdentityHeaders(CHttpRequest& request,
                                                    const HeaderChoice& choice) {
  if (!m_memos) return false;
  m_deviceTagHeader.AddTo(request, Welm::QueryStringPolicyValueFromMemory(kDeviceTagPolicy));
  m_clientGuidHeader.AddTo(request, GetClientGUID());
  m_deviceIdHeader.AddTo(request, m_identity.GetDeviceID());
  request.EnableResponseHeaders();
  if (m_pAppInstance && m_pAppInstance->IsForceUpgradeExempt()) {
    SetHeader(request, "QM-DINFO", "forceUpgrade=0");
  }

  m_sessionKey.AddTo(request, m_clientGuidHeader.Escaped());
  // A server that is only asked to sign somebody in learns nothing of who is signed in already.
  const bool mayKnowCookies = request.m_type != kSignInType || MayKnowUser(request.GetURL());
  if (mayKnowCookies) AddStoredCookies(request);
  AddAccessKey(request, choice);
  const bool hasInfo =
      !user.featureInfo.empty() && Welm::Time::Now().ToTimeTInMS() < user.featureInfoExpiry;
  if (mayKnowCookies && hasInfo) request.AddCookie("feature-info", user.featureInfo);
  const Welm::CStringT& account = GetRestrictedAccountId();
  if (!account.empty()) SetHeader(request, "QM-JACID", account);
  return true;
}

void CNVWebServiceContext::AddAccessKey(CHttpRequest& request, const HeaderChoice& choice) {
  if (choice.tokenKind == kNoAccessKey) return;
  const Welm::CSensitiveStringT* key = &(*m_memos)[kWebSessionMemo].m_value;
  if (!m_userRecord.accessToken.IsEmpty() && PrefersMeetingToken(request, choice.meetingToken)) {
    key = &m_userRecord.accessToken;
  }
  if (choice.tokenKind == kSecondAccessKey) key = &(*m_memos)[kNwsMemo].m_value;
  if (request.m_type == kMeetingStatusType && !user.meetingKey.IsEmpty()) {
    key = &user.meetingKey;
  }
  if (key->IsEmpty() || request.m_type == kSignInType || request.m_type == kSignUpType) return;
  request.AddCookie("qak", key->Reveal());
  request.SetSessionValue(*key);
}

/// The policy decides. Only while there is none, the client may have been built for one account.
const Welm::CStringT& CNVWebServiceContext::GetRestrictedAccountId() {
  const bool isSet =
      Welm::QueryStringPolicyValueFromMemory(kRestrictedAccountPolicy, m_restrictedAccountId);
  if (m_restrictedAccountId.empty() && !m_wasRestrictionAsked) {
    m_wasRestrictionAsked = true;
    const auto* const settings = Welm::GetAppContext();
    if (!isSet && settings) settings->Read("QuroRestrictedAccountID", m_restrictedAccountId);
  }
  return m_restrictedAccountId;
}

void CNVWebServiceContext::AddSessionKeyCookie(CHttpRequest& request) {
  if (!MayKnowUser(request.GetURL())) return;
  m_sessionKey.AddTo(request, crypto::UrlEscape(GetClientGUID()));
}

void CNVWebServiceContext::AddServerKeyVersionParams(CHttpRequest& request) {
  request.AddParam("serverKeyVersions", m_identity.GetServerKeyVersions());
  request.AddParam("clientSecretId", m_identity.GetClientSecretId());
}

void CNVWebServiceContext::AddFreeUserStorageParam(CHttpRequest& request) {
  if (!m_pAppInstance) return;
  request.AddParam("enableFreeUserStorage", m_pAppInstance->IsFreeUserStorageOn() ? "1" : "0");
}

bool CNVWebServiceContext::AddClientID2HeaderWithKey(CHttpRequest& request,
                                                     const Welm::CStringT& publicKey) {
  if (publicKey.empty()) return false;
  const Welm::CStringT id = crypto::UrlEscape(m_identity.SealClientId2(publicKey));
  if (id.empty()) return true;
  SetHeader(request, "QM-CID2", id);
  request.SetClientID2Key(id);
  return true;
}

void CNVWebServiceContext::AddClientID2Header(CHttpRequest& request) {
  const auto hosts = HostsFor(request, GetAnnouncedHosts());
  if (!NV_webservice::httprequest::MayKnowUser(request.GetURL(), hosts.get())) return;
  if (m_tnsPublicKey.empty()) m_tnsPublicKey = ReadTnsPublicKey();
  AddClientID2HeaderWithKey(request, m_tnsPublicKey);
}

const Welm::CStringT& CNVWebServiceContext::GetPreSigValue(bool renew) {
  if (renew || m_preSignature.empty()) {
    m_preSignature =
        crypto::UrlEscape(GetClientGUID()) + crypto::ToBase64(Welm::WelmGUID().GetStr());
  }
  return m_preSignature;
}

void CNVWebServiceContext::AddPreSigHeader(CHttpRequest& request, bool renew) {
  if (MayKnowUser(request.GetURL())) SetHeader(request, "x-qm-presig", GetPreSigValue(renew));
}

bool CNVWebServiceContext::GenerateSessionKey(Welm::CSensitiveStringT& key,
                                              Welm::CStringT& wrapped) {
  return SessionKeyCookie::Generate(GetWebServerURL(), crypto::UrlEscape(GetClientGUID()), key,
                                    wrapped);
}
