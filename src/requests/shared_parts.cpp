#include "requests/shared_parts.h"

#include <response.pb.h>

#include <algorithm>

#include "crypto/encodings.h"
#include "httprequest/url_parts.h"
#include "model/options.h"
#include "platform/stores.h"
#include "qNet/url_request_client.h"

using com::norvane::webapp::proto::Response;

void AddIMKeyHeaders(NV_webservice::httprequest::CHttpRequest& request,
                     std::map<Welm::CStringT, Welm::CStringT> params, const IMKey& key) {
  // In the clear, whoever reads along could use the signature, too.
  if (!NV_webservice::httprequest::IsHttps(request.GetURL())) return;
  Welm::CStringT names, signature;
  request.SignParams(params, names, signature, key.secret.Reveal(), key.path);
  const std::pair<Welm::CStringT, Welm::CStringT> headers[] = {
      {"QM-IMK", key.id}, {"QM-IMS", signature}, {"QM-IMP", crypto::ToBase64(names)}};
  for (const auto& [name, value] : headers) {
    if (!value.empty()) request.AddHeader(name + ": " + value, name, value);
  }
}

void FillFallbackDomain(CNVWebServiceContext& context, Welm::CStringT& url) {
  constexpr int32_t kJoining = 6;
  const bool isWanted = context.GetServerDomain(kJoining).empty();
  if (isWanted && !context.m_fallbackDomain.empty()) url = context.m_fallbackDomain;
}

void ReadIPInfo(const Response& reply, Welm::CStringT& address, Welm::CStringT& country) {
  if (reply.ipinfo().has_ip()) address = reply.ipinfo().ip();
  if (reply.ipinfo().has_country()) country = reply.ipinfo().country();
}

void ReadPrivacyOptions(const Response& reply, int32_t& showWindow, Welm::CStringT& privacyUrl,
                        Welm::CStringT& termsUrl) {
  Welm::CStringT show;
  Take(reply.keyvaloptions54(), {{"show_privacy_window", show},
                                 {"url_privacy_document", privacyUrl},
                                 {"url_toc_document", termsUrl}});
  if (!show.empty()) showWindow = show == "1";
}

void ReadMeetingOptions(const Response& reply, const MeetingOptionTargets& to) {
  Welm::CStringT twName = "-";
  Take(reply.keyvaloptions54(), {{"web_client_join_url", to.webClientJoinUrl},
                                 {"url_privacy_document_for_real_name", to.privacyUrlForRealName},
                                 {"external_url", to.externalUrl},
                                 {"minimum_version", to.minimumVersion},
                                 {"policy_content", to.policyContent},
                                 {"tw_name", twName},
                                 {"url_reset_password_for_client", to.resetPasswordUrl},
                                 {"brandingDomain", to.brandingDomain}});
  if (twName == "tw_zh" || twName.empty()) to.twName = 1;
  if (twName == "tw") to.twName = 0;
  ReadPrivacyOptions(reply, to.showPrivacyWindow, to.privacyUrl, to.termsUrl);
}

void ReadPublicKey(HubCore& hub, const Response& reply) {
  if (reply.cid2pubkey().empty()) return;
  hub.context.m_tnsPublicKey = reply.cid2pubkey();
  if (auto* const store = Welm::GetQuroAppPropDataApi()) {
    store->WriteSoon("com.quro.client.tns.pubkey", hub.context.m_tnsPublicKey);
  }
}

bool SendWithClientId2(HubCore& hub, const NV_webservice::httprequest::CHttpRequest& request) {
  constexpr int32_t kMostAttempts = 3;
  if (request.GetCloneCount() >= kMostAttempts || !hub.client || !hub.user.Owns(request)) {
    return false;
  }
  RequestPtr again = request.Clone();
  hub.context.AddClientID2Header(*again);
  hub.client->AddPendingRequest(std::move(again), qNet::kForNextTick);
  return true;
}

void TakeServerTime(const Response& reply) {
  constexpr int64_t kYear10000 = 253'402'300'800'000;  // in milliseconds, as servers tell it
  if (reply.servertime() <= 0 || reply.servertime() >= kYear10000) return;
  Welm::Time::SetServerTime(Welm::Time::FromTimeT(reply.servertime() / 1000 + 1));
}

void GetQHBypassCertificates(std::vector<Welm::CStringT>& certificates, const Response& reply) {
  for (const std::string& text : reply.qhbypasscertificate().certificate()) {
    std::string bytes;
    if (crypto::FromBase64(text, bytes) && !bytes.empty()) certificates.emplace_back(bytes);
  }
}

void ReadBranding(const com::norvane::webapp::proto::UserProfile& profile,
                  Welm::CStringT& background, Welm::CStringT& roomBackground) {
  const auto& branding = profile.brandinginfo();
  const auto take = [](std::initializer_list<const std::string*> choices, Welm::CStringT& target) {
    const auto first = std::ranges::find_if(choices, [](const auto* url) { return !url->empty(); });
    if (first != choices.end()) target = **first;
  };
  take({&branding.qhbackgroundinfo(), &branding.backgroundimgurlonfileserver(),
        &branding.backgroundimgurl()},
       background);
  take({&branding.qhpbackgroundimgurlonfileserver(), &branding.qhpbackgroundimgurl()},
       roomBackground);
}
