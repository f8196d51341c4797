#include "requests/shared_parts.h"

#include <response.pb.h>

#include "crypto/encodings.h"
#include "requests/options.h"

using com::norvane::webapp::proto::Response;

void AddIMKeyHeaders(NV_webservice::httprequest::CHttpRequest& request,
                     std::map<Welm::CStringT, Welm::CStringT> params, const IMKey& key) {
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
