// Tokens, and whose they are.
#include <response.pb.h>

#include "areas/calendar_mail/providers/google/client.h"
#include "core/constants.h"
#include "platform/json.h"
#include "platform/numbers.h"
#include "requests/private_texts.h"
#include "result_codes.h"

using namespace NV_webservice::httprequest;
using Text = Welm::CStringT;
using Secret = Welm::CSensitiveStringT;

namespace {

struct Field {
  const char* name;
  std::string_view value;
};

/// Empty values are sent, too.
Welm::CSensitiveStringT Form(std::initializer_list<Field> fields) {
  Welm::CSensitiveStringT form;
  for (const auto& [name, value] : fields) {
    if (!form.IsEmpty()) form.Append("&");
    form.Append(name);
    form.Append("=");
    form.Append(Escaped(value).text);
  }
  return form;
}

struct Tokens {
  Secret access, refresh;
  Text type;
  int32_t expiresIn = 0;
};

/// An answer without tokens is one, too: the host sees that they are missing.
int32_t ReadTokens(Reply& reply, Tokens& tokens) {
  if (const int32_t code = CodeOfGoogle(reply)) return code;
  const Json::Value* const json = reply.Json();
  if (!json || !json->isObject()) return UnreadableFromGoogle(reply);
  Welm::Take(*json, {{"access_token", tokens.access},
                     {"refresh_token", tokens.refresh},
                     {"token_type", tokens.type}});
  const Json::Value& seconds = Welm::Member(*json, "expires_in");  // may stand in quotes
  if (seconds.isConvertibleTo(Json::stringValue)) {
    Welm::StringToInt(seconds.asString(), tokens.expiresIn);
  }
  return 0;
}

}  // namespace

bool CQuroGoogleWebAPI::GetAccessToken(const Secret& authorisationCode, const Text& clientId,
                                       const Secret& clientSecret, const Text& redirectUri,
                                       const Text& grantType, Text& id) {
  const Secret form = Form({{"code", authorisationCode.View()},
                            {"client_id", clientId},
                            {"client_secret", clientSecret.View()},
                            {"redirect_uri", redirectUri},
                            {"grant_type", grantType}});
  Draft draft = Ask(kPost, g_GoogleApisHost, "oauth2/v4/token", 32);
  draft.NoCommonHeaders().NoRedirects().Needs(authorisationCode).Body(form.View(), kUrlEncoded);
  return Send(draft, id, [this](Reply& reply) {
    Tokens tokens;
    const int32_t code = ReadTokens(reply, tokens);
    const CHttpRequest& request = reply.Request();
    if (m_sink) {
      m_sink->OnGetAccessToken(request.GetRequestID(), code, tokens.access, tokens.refresh,
                               tokens.expiresIn, tokens.type, request.m_createdAt);
    }
  });
}

bool CQuroGoogleWebAPI::RefreshAccessToken(const Secret& refreshToken, const Text& clientId,
                                           const Secret& clientSecret, const Text& grantType,
                                           Text& id) {
  const Secret form = Form({{"refresh_token", refreshToken.View()},
                            {"client_id", clientId},
                            {"client_secret", clientSecret.View()},
                            {"grant_type", grantType}});
  Draft draft = Ask(kPost, g_GoogleApisHost, "oauth2/v4/token", 33);
  draft.NoCommonHeaders().NoRedirects().Needs(refreshToken).Body(form.View(), kUrlEncoded);
  return Send(draft, id, [this](Reply& reply) {
    Tokens tokens;
    const int32_t code = ReadTokens(reply, tokens);
    const CHttpRequest& request = reply.Request();
    if (m_sink) {
      m_sink->OnRefreshAccessToken(request.GetRequestID(), code, tokens.access, tokens.type,
                                   tokens.expiresIn, request.m_createdAt);
    }
  });
}

bool CQuroGoogleWebAPI::RefreshAccessTokenEx(const Secret& refreshToken, const Text& refreshUrl,
                                             Text& id) {
  Draft draft = Ask(kPost, refreshUrl, "", 515);
  draft.Version()
      .Needs(refreshToken)
      .Secret("rtk", refreshToken)
      .Param("v", 1)
      .RefuseIf(!m_core.context.MayKnowUser(refreshUrl));
  return Send(draft, id, [this](Reply& reply) {
    Secret access, refresh;
    Text url;
    int32_t expiresIn = 0, code = CodeOfGoogle(reply);
    const Reply::Response* const message = code ? nullptr : reply.Message();
    const CHttpRequest& request = reply.Request();
    if (message) {
      const auto& tokens = message->refreshgoogletoken();
      access = Unseal(tokens.accesstoken(), request.GetSessionKey());
      refresh = Unseal(tokens.refreshtoken(), request.GetSessionKey());
      url = tokens.refreshtokenurl();
      expiresIn = tokens.expiresin();
      code = message->result();
    } else if (!code) {
      code = ResultCode::kUnreadable;
    }
    if (m_sink) {
      m_sink->OnRefreshAccessTokenEx(request.GetRequestID(), code, access, refresh, url, expiresIn,
                                     request.m_createdAt);
    }
  });
}

bool CQuroGoogleWebAPI::GetUserProfile(const Secret& token, Text& id) {
  Draft draft = Ask(kPost, g_GoogleApisHost, "oauth2/v1/userinfo", 34);
  draft.NoCommonHeaders().NoRedirects().Needs(token).Version().Param("access_token", token);
  return Send(draft, id, [this](Reply& reply) {
    GoogleUserProfile profile;
    int32_t code = CodeOfGoogle(reply);
    const Json::Value* const json = code ? nullptr : reply.Json();
    if (json && json->isObject()) {
      Welm::Take(*json, {{"id", profile.m_id},
                         {"email", profile.m_email},
                         {"name", profile.m_name},
                         {"given_name", profile.m_givenName},
                         {"family_name", profile.m_familyName},
                         {"picture", profile.m_picture},
                         {"gender", profile.m_gender},
                         {"locale", profile.m_locale}});
      const Json::Value& verified = Welm::Member(*json, "verified_email");
      profile.m_verifiedEmail = verified == true || verified == "true";
    } else if (!code) {
      code = UnreadableFromGoogle(reply);
    }
    if (m_sink) m_sink->OnGetUserProfile(reply.Id(), code, profile);
  });
}
