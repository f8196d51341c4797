#include "catalogue/tokens.h"

#include <response.pb.h>

#include "areas/catalogue/catalogue.h"
#include "core/key_service.h"
#include "platform/json.h"
#include "records/catalogue_proto.h"
#include "requests/access_keys.h"
#include "requests/draft.h"
#include "requests/typed_row.h"

namespace {

using com::norvane::webapp::proto::Response;

RequestPtr CreateGetClassificationsRequest(HubCore& core, GetClassificationsRequest&) {
  return Get(core.context, core.GetAccountServerURL(), "im/account/getAccountClassifications")
      .Finish();
}

void ReadClassifications(GetClassificationsRequest& r, const Response& reply) {
  if (reply.has_classifications()) FromProtoToData(reply.classifications(), r.m_classifications);
}

// Services of others, which must not learn who asks.

RequestPtr AskForToken(CNVWebServiceContext& context, const Welm::CStringT& endpoint,
                       const Welm::CSensitiveStringT& proof, const std::string& form) {
  return Post(context, endpoint, "")
      .Needs(proof)
      .NoRedirects()  // they would take the form along
      .Body(form, NV_webservice::httprequest::kUrlEncoded)
      .NoCommonHeaders()
      .Finish();
}

RequestPtr CreateOAuthAuthorizationCodeRequest(CNVWebServiceContext& context,
                                               OAuthAuthorizationCodeRequest& r) {
  if (r.m_clientId.empty() || r.m_codeVerifier.IsEmpty()) return nullptr;
  return AskForToken(context, r.m_tokenEndpoint, r.m_code,
                     "grant_type=authorization_code&code_verifier=" +
                         QueryValueOf(AsGiven(r.m_codeVerifier.View())) +
                         "&client_id=" + QueryValueOf(AsGiven(r.m_clientId)) +
                         "&code=" + QueryValueOf(AsGiven(r.m_code.View())) +
                         "&redirect_uri=" + QueryValueOf(AsGiven(r.m_redirectUri)));
}

void ReadToken(const Json::Value& reply, OAuthToken& token, Welm::CSensitiveStringT& refreshToken) {
  Welm::Take(reply, {{"access_token", token.m_accessToken},
                     {"expires_in", token.m_expiresIn},
                     {"token_type", token.m_tokenType},
                     {"refresh_token", refreshToken},
                     {"id_token", token.m_idToken}});
}

template <class Request>
void ReadOAuthToken(Request& r, const Json::Value& reply) {
  ReadToken(reply, r.m_token, r.m_refreshToken);
}

RequestPtr CreateOAuthRefreshTokenRequest(CNVWebServiceContext& context,
                                          OAuthRefreshTokenRequest& r) {
  if (r.m_clientId.empty()) return nullptr;
  return AskForToken(context, r.m_tokenEndpoint, r.m_refreshToken,
                     "grant_type=refresh_token&client_id=" + QueryValueOf(AsGiven(r.m_clientId)) +
                         "&refresh_token=" + QueryValueOf(AsGiven(r.m_refreshToken.View())));
}

RequestPtr CreateE2EKmsRefreshTokenRequest(CNVWebServiceContext& context,
                                           E2EKmsRefreshTokenRequest& r) {
  Json::Value body;
  body["token"] = r.m_refreshToken.Reveal();
  body["type"] = "kms";
  return Post(context, WithHttps(r.m_keyServiceUrl), "token")
      .Needs(r.m_refreshToken)
      .NoRedirects()  // they would take the token along
      .Json(body)
      .EndsWithOwner()
      .Finish();
}

int32_t ReadKeyServiceToken(E2EKmsRefreshTokenRequest& r, const Json::Value& reply) {
  int32_t result = 0;
  Json::Value data;
  Welm::CSensitiveStringT token, refreshToken;
  Welm::Take(reply, {{"result", result}, {"data", data}});
  Welm::Take(data, {{"token", token}, {"refreshToken", refreshToken}});
  if (result != 0) return result;
  if (token.IsEmpty() || refreshToken.IsEmpty()) return kUnusableJson;
  r.m_newToken = token;
  r.m_newRefreshToken = refreshToken;
  return 0;
}

// Another cluster.

RequestPtr CreateClusterSwitchRequest(CNVWebServiceContext& context, ClusterSwitchRequest& r) {
  return Post(context, r.m_clusterUrl, "clusterswitch")
      .Needs(r.m_id)
      .Needs(r.m_token)
      .Version()
      .Param("id", r.m_id)
      .Param("tk", r.m_token)
      .Finish();
}

void ReadNewKeys(HubCore& core, ClusterSwitchRequest& r, const Reply::CHttpRequest& request,
                 const Response& reply) {
  AccessKeys keys = TakeAccessKeys(core, request, reply);
  if (!core.context.Trusts(request)) return;
  if (reply.has_qurotoken()) keys.webToken = reply.qurotoken();  // also without a profile
  r.m_keys = keys;
  r.m_dsKey = keys.dsQak;
  if (!keys.webToken.IsEmpty()) core.user.webToken = keys.webToken;
  if (keys.qak.IsEmpty()) core.sinks.Notify(&INVWebServiceSink::OnWebSessionIDChanged, keys.qak);
  if (reply.has_xmpptoken()) r.m_xmppToken = reply.xmpptoken();
  if (reply.has_qpnsnotifyurl()) r.m_pushNotificationUrl = reply.qpnsnotifyurl();
  core.ApplyServerDomainFromResponse(&request, reply, 0, r.m_domains);
}

void ReadClusterSwitch(HubCore& core, ClusterSwitchRequest& r, Reply& reply) {
  if (reply.Status() == 200) core.context.TakeOverReplyCookies(reply.Request());
  ReadResult(core, r, reply);
  const bool isForUser = r.m_result == 0 && r.m_id == core.user.id;
  if (isForUser) ReadNewKeys(core, r, reply.Request(), *reply.Message());
}

// Tokens of mailboxes.

template <class Request>
RequestPtr CreateEwsTokenRequest(CNVWebServiceContext& context, Request&) {
  return Post(context, "ews_token/get").Version().Finish();
}

/// The server may want another session id first.
template <class Request>
void ReadEwsToken(HubCore& core, Request& r, Reply& reply) {
  ReadResult(core, r, reply);
  if (core.session.ParkForResultCode(r, reply.Request(), r.m_result)) return;
  if (r.m_result == 0 && reply.Message()->has_profile()) {
    FromProtoToData(reply.Message()->profile(), r.m_token);
  }
}

// Small questions.

RequestPtr CreateSetProfileInfoRequest(CNVWebServiceContext& context, SetProfileInfoRequest& r) {
  return Post(context, "profile/first/update")
      .Query("displayName", Escaped(r.m_displayName))
      .Query("jobTitle", Escaped(r.m_jobTitle))
      .Query("timezone", Escaped(r.m_timeZone))
      .Version()
      .Finish();
}

RequestPtr CreateQeConfigsRequest(CNVWebServiceContext& context, QeConfigsRequest& r) {
  return Post(context, "conf/qe/configs").Param("ein", r.m_ein).EndsWithOwner().Finish();
}

/// A reply that names neither server is its status, also when that is a success.
void ReadQeConfigs(QeConfigsRequest& r, Reply& reply) {
  if (reply.HasFailed() || reply.Status() <= 0) return;
  r.m_result = reply.Status();
  if (reply.Status() != 200 || reply.Body().empty()) return;
  const Response* const message = reply.Message();
  if (!message) {
    r.m_result = kUnusableJson;
    return;
  }
  const auto& domains = message->serverdomain();
  FromProtoToData(domains, r.m_domains);
  if (domains.has_onqurodomain() || domains.has_file()) r.m_result = 0;
}

RequestPtr CreateQueryMsgBscInfoRequest(CNVWebServiceContext& context, QueryMsgBscInfoRequest& r) {
  return Post(context, "im/queryMsgBscInfo")
      .VersionQuery()
      .Query("tc_feature_bits", r.m_tcFeatureBits)
      .Query("mc_feature_bits", r.m_mcFeatureBits)
      .Query("stat", r.m_stat)
      .EndsWithOwner()
      .Finish();
}

/// Errors are told in the body, too.
void ReadMessageInfo(QueryMsgBscInfoRequest& r, Reply& reply) {
  if (reply.Body().empty()) {
    if (r.m_result == 0) r.m_result = kUnusableJson;
  } else if (reply.Json()) {
    r.m_reply = reply.Body();
    r.m_result = 0;
  } else {
    r.m_result = kUnusableJson;
  }
}

RequestPtr CreateSaveBoRequest(CNVWebServiceContext& context, SaveBoRequest& r) {
  return Post(context, context.GetNWSWebServerURL(r.m_typedRequestId), "conf/savebo")
      .Param("boInfo", r.m_breakoutRooms)
      .Param("groupName", r.m_groupName)
      .Param("tk", r.m_token)
      .Param("applyAll", int32_t(r.m_applyToAll))
      .Finish();
}

void ReadSavedBo(SaveBoRequest& r, const Json::Value& reply) {
  if (!reply.isObject() || !reply.isMember("status")) return;
  r.m_errorMessage.clear();
  if (reply["status"] == Json::Value(true)) {
    r.m_errorCode = 0;
  } else {
    Welm::Take(reply, {{"errorCode", r.m_errorCode}, {"errorMessage", r.m_errorMessage}});
  }
}

RequestPtr CreateTextApiRequest(CNVWebServiceContext& context, TextApiRequest& r) {
  Json::Value body;
  body["src"] = r.m_source;
  body["dst"] = r.m_destination;
  body["text"] = r.m_text;
  Draft draft = Post(context, context.GetMailServerURL(), "api/1.0/text");
  if (context.m_memos) {
    const Welm::CSensitiveStringT& session = (*context.m_memos)[kWebSessionMemo].m_value;
    if (!session.IsEmpty()) draft.Bearer(session.Reveal());
  }
  return draft.TrackingHeader()
      .Header("X-Quro-Session", r.m_session)
      .Json(body)
      .EndsWithOwner()
      .Finish();
}

/// Errors are told in the body, too.
void ReadText(TextApiRequest& r, Reply& reply) {
  if (reply.Body().empty()) {
    if (r.m_result == 0) r.m_result = kUnusableJson;
  } else if (const Json::Value* const json = reply.Json()) {
    Welm::Take(*json, {{"text", r.m_text},
                       {"code", r.m_code},
                       {"reason", r.m_reason},
                       {"src", r.m_source},
                       {"dst", r.m_destination}});
    r.m_result = 0;
  } else {
    r.m_code = reply.Status();
    r.m_result = kUnusableJson;
  }
}

/// With a token of its own the app's service needs nothing else of the user.
RequestPtr CreateAppMeshRequest(CNVWebServiceContext& context, AppMeshRequest& r) {
  Draft draft = Post(context, r.m_baseUrl, "app/mesh");
  draft.Needs(r.m_body).Body(r.m_body, NV_webservice::httprequest::kJson).EndsWithOwner();
  for (const auto& [name, value] : r.m_headers) draft.HeaderLine(name + ":" + value);
  if (r.m_bearerToken.IsEmpty()) return draft.Finish();
  if (!r.m_clusterId.empty()) draft.HeaderLine("x-qm-cluster-id:" + r.m_clusterId);
  return draft.Bearer(r.m_bearerToken.Reveal()).NoCommonHeaders().Finish();
}

void ReadMeshReply(AppMeshRequest& r, Reply& reply) {
  if (IsToBeRead(r, reply, kOnlyAfterSuccess)) r.m_reply = reply.Body();
}

constexpr TypedRow kRows[] = {
    Row<CreateGetClassificationsRequest>(41, FromAnyMessage<ReadClassifications>),
    Row<CreateOAuthAuthorizationCodeRequest>(
        58, FillFromJson<ReadOAuthToken<OAuthAuthorizationCodeRequest>>),
    Row<CreateOAuthRefreshTokenRequest>(59, FillFromJson<ReadOAuthToken<OAuthRefreshTokenRequest>>),
    Row<CreateSetProfileInfoRequest>(79),
    Row<CreateQeConfigsRequest>(86, FromReply<ReadQeConfigs>),
    Row<CreateQueryMsgBscInfoRequest>(87, FromReply<ReadMessageInfo>),
    Row<CreateEwsTokenRequest<ExchangeTokenRequest>>(101,
                                                     FromReply<ReadEwsToken<ExchangeTokenRequest>>),
    Row<CreateClusterSwitchRequest>(104, FromReply<ReadClusterSwitch>),
    Row<CreateE2EKmsRefreshTokenRequest>(108, FromJson<ReadKeyServiceToken>),
    Row<CreateEwsTokenRequest<EwsTokenRequest>>(149, FromReply<ReadEwsToken<EwsTokenRequest>>),
    Row<CreateSaveBoRequest>(237, FillFromJson<ReadSavedBo, &SaveBoRequest::m_errorMessage>),
    Row<CreateTextApiRequest>(4201, FromReply<ReadText>),
    Row<CreateAppMeshRequest>(11101, FromReply<ReadMeshReply>),
};

}  // namespace

const std::span<const TypedRow> g_tokenRequests = kRows;
