// What requests and replies of sign-ins and of meetings have in common.
#pragma once

#include "core/hub_core.h"

namespace com::norvane::webapp::proto {
class Response;
class UserProfile;
}  // namespace com::norvane::webapp::proto

/// By which a request about a running meeting proves that it comes from there.
struct IMKey {
  Welm::CSensitiveStringT secret;
  Welm::CStringT id;
  Welm::CStringT path;  // of the request
};
/// `params` are signed beside those of the request.
void AddIMKeyHeaders(NV_webservice::httprequest::CHttpRequest& request,
                     std::map<Welm::CStringT, Welm::CStringT> params, const IMKey& key);

/// For joining a meeting when no server has been announced for it.
void FillFallbackDomain(CNVWebServiceContext& context, Welm::CStringT& url);

/// From where the server sees the client.
void ReadIPInfo(const com::norvane::webapp::proto::Response& reply, Welm::CStringT& address,
                Welm::CStringT& country);
/// What the user has to agree to, and whether he is asked.
void ReadPrivacyOptions(const com::norvane::webapp::proto::Response& reply, int32_t& showWindow,
                        Welm::CStringT& privacyUrl, Welm::CStringT& termsUrl);

/// What a reply says by its options to those who want to join a meeting, each where the caller
/// wants it.
struct MeetingOptionTargets {
  int32_t& showPrivacyWindow;
  int32_t& twName;
  Welm::CStringT& privacyUrl;
  Welm::CStringT& privacyUrlForRealName;
  Welm::CStringT& termsUrl;
  Welm::CStringT& minimumVersion;
  Welm::CStringT& webClientJoinUrl;
  Welm::CStringT& externalUrl;
  Welm::CStringT& resetPasswordUrl;
  Welm::CStringT& policyContent;
  Welm::CStringT& brandingDomain;
};
void ReadMeetingOptions(const com::norvane::webapp::proto::Response& reply,
                        const MeetingOptionTargets& to);

/// The key under which a client shows its id to this server. It is kept for the next start.
void ReadPublicKey(HubCore& hub, const com::norvane::webapp::proto::Response& reply);
/// Sends the request once more, with that id, when the server has asked for it. False: it has been
/// sent so often that nothing will come of it.
bool SendWithClientId2(HubCore& hub, const NV_webservice::httprequest::CHttpRequest& request);
/// From then on the client's clock for servers follows theirs.
void TakeServerTime(const com::norvane::webapp::proto::Response& reply);

/// Adds the certificates that a reply brings for room systems, as bytes.
void GetQHBypassCertificates(std::vector<Welm::CStringT>& certificates,
                             const com::norvane::webapp::proto::Response& reply);

/// The company's pictures behind the client and on room devices. Without one, the text stays.
void ReadBranding(const com::norvane::webapp::proto::UserProfile& profile,
                  Welm::CStringT& background, Welm::CStringT& roomBackground);
