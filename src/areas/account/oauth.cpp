#include "areas/account/oauth.h"

#include <response.pb.h>

#include "crypto/core/hashes.h"
#include "crypto/encodings.h"
#include "model/options.h"
#include "platform/machine.h"
#include "requests/draft.h"

namespace {

constexpr int32_t kExchange = 518;

void TellToken(const ClassicReply& r) {
  OAuthTokenInfo_s info;
  Welm::CStringT exists;
  Take(r.message.keyvaloptions54(), {{"oauth_access_token", info.accessToken},
                                     {"oauth_display_name", info.displayName},
                                     {"oauth_picture_url", info.pictureUrl},
                                     {"oauth_open_id", info.openId},
                                     {"oauth_user_exists", exists}});
  info.isNewUser = exists == "0";
  r.hub.sinks.Notify(&INVWebServiceSink::OnRequestOAuthTokenWithCode, r.id, r.code, info);
}

constexpr ClassicRow kCalls[] = {{kExchange, "RequestOAuthTokenWithCode", kQuiet, TellToken}};

}  // namespace

OAuth::OAuth(Account& account) : m_account(account) {
  AddCalls(account.hub, kCalls);
}

std::string OAuth::Base64UrlEncode(const std::string& bytes) {
  return crypto::ToBase64Url(bytes);
}

bool OAuth::GenerateRandomUrlSafeString(Text& text, uint32_t length) {
  std::string random;
  if (!crypto::RandomBytes(length, random)) return false;
  text = crypto::ToBase64Url(random).substr(0, length);
  return true;
}

/// Both may hold "+" and "/", as the servers know them.
bool OAuth::GenerateCodeVerifierAndChallenge(Secret& verifier, Text& challenge,
                                             Text& escapedChallenge) {
  constexpr size_t kLength = 64;
  std::string random;
  if (!crypto::RandomBytes(kLength, random)) return false;
  std::string text = crypto::ToBase64(random);
  verifier = std::string_view(text).substr(0, kLength);
  Welm::Cleanse(random);
  Welm::Cleanse(text);
  challenge = crypto::ToBase64(crypto::Sha256(verifier.View()));
  escapedChallenge = crypto::UrlEscape(challenge);
  return true;
}

int OAuth::RequestOAuthTokenWithCode(const NV_webservice::OAuthLoginParams_s& p, Text& requestId) {
  return Submit(m_account.hub, requestId,
                Post(m_account.hub.context, "get_user_info", kExchange)
                    .RefuseIf(p.code.empty() && p.accessToken.IsEmpty())
                    .RefuseIf(p.snsType != 24 && p.snsType != 27)
                    .Carries(p.code)
                    .Version()
                    .Param("cdv", Welm::GetDisplayVersion())
                    .Param("stype", p.snsType)
                    .Param("code", p.code)
                    .Param("appid", p.appId)
                    .Param("back", p.backUrl)
                    .Secret("accesstoken", p.encryptAccessToken ? p.accessToken : Secret()));
}
