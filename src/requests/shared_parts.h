// What requests and replies of sign-ins and of meetings have in common.
#pragma once

#include "core/context.h"

namespace com::norvane::webapp::proto {
class Response;
}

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
