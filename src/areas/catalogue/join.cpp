#include "catalogue/join.h"

#include <algorithm>

#include "areas/catalogue/catalogue.h"
#include "platform/guid.h"
#include "platform/json.h"
#include "platform/machine.h"
#include "requests/draft.h"
#include "requests/typed_row.h"

namespace {

/// The lobby's own server when the user waits in one. All these requests end with their owner, and
/// the address may come from somebody's link.
Draft ToLobby(CNVWebServiceContext& context, const BaseRequest& r, const LobbyPass& lobby,
              std::string_view path) {
  Welm::CStringT server;
  context.GetBaseURLFromURL(lobby.m_windowToken.IsEmpty() ? "" : lobby.m_url, r.m_typedRequestId,
                            server);
  Draft draft = Post(context, server, path);
  draft.EndsWithOwner();
  return draft;
}

constexpr char kWindowToken[] = "x-lobby-window-token";
constexpr char kGuestToken[] = "x-guest-access-token";
constexpr char kTrackingId[] = "x-qm-trackingid";

/// "CE_" and a GUID without braces and hyphens.
Welm::CStringT NewTrackingId() {
  Welm::CStringT id = Welm::WelmGUID().GetStr();
  std::erase_if(id, [](char c) { return c == '{' || c == '}' || c == '-'; });
  Welm::welm_astr_lwr(id);
  return "CE_" + id;
}

RequestPtr CreateHdJmakRequest(CNVWebServiceContext& context, HdJmakRequest& r) {
  const Welm::CStringT server =
      r.m_baseUrl.empty() ? context.GetNWSWebServerURL(r.m_typedRequestId) : WithHttps(r.m_baseUrl);
  const Welm::CStringT trackingId = NewTrackingId();
  Welm::CStringT systemVersion;
  bool is64Bit = false;
  Welm::GetOSVersion(systemVersion, is64Bit);
  Json::Value body;
  body["url"] = r.m_meetingLink;
  body["osType"] = "Mac";
  body["osVersion"] = systemVersion;
  RequestPtr request = Post(context, server, "clientapi/v1/hd/jmak")
                           .Json(body)
                           .VersionHeader()
                           .Header(kTrackingId, trackingId)
                           .HeaderIfSet(kGuestToken, r.m_guestAccessToken.Reveal())
                           .EndsWithOwner()
                           .Finish();
  if (request) request->SetTrackingID(trackingId);
  return request;
}

int32_t ReadNextStep(HdJmakRequest& r, const Json::Value& reply) {
  int32_t code = kUnusableJson;
  Welm::Take(reply, {{"code", code}});
  if (code == kUnusableJson) return code;
  HdJmakRequest::Result& to = r.m_reply;
  to = {};
  if (code) {
    Welm::Take(reply, {{"errorTitle", to.m_errorTitle},
                       {"errorMsg", to.m_errorMessage},
                       {"buttonText", to.m_buttonText},
                       {"buttonUrl", to.m_buttonUrl}});
  } else {
    Welm::Take(reply, {{"jmak", to.m_jmak},
                       {"actionType", to.m_actionType},
                       {"webdata", to.m_webData},
                       {"url", to.m_url},
                       {"webViewUrl", to.m_webViewUrl},
                       {"encryption", to.m_encryption},
                       {"webViewAction", to.m_webViewAction}});
  }
  return code;
}

void ReadHdJmak(HubCore& core, HdJmakRequest& r, Reply& reply) {
  r.m_trackingId = reply.Request().GetTrackingID();
  FromJson<ReadNextStep, kOnlyAfterSuccess>(core, r, reply);
}

RequestPtr CreateJmakRequest(CNVWebServiceContext& context, JmakRequest& r) {
  Json::Value body;
  body["eventId"] = r.m_eventId;
  body["ticketId"] = r.m_ticketId;
  if (!r.m_sessionId.empty()) body["sessionId"] = r.m_sessionId;
  if (!r.m_extension.empty()) body["ext"] = r.m_extension;
  return ToLobby(context, r, r.m_lobby, "clientapi/v1/jmak")
      .Json(body)
      .VersionHeader()
      .HeaderIfSet(kWindowToken, r.m_lobby.m_windowToken.Reveal())
      .Finish();
}

/// The code of the reply is the result, too. Without one, the rest is read all the same.
int32_t ReadCode(const Json::Value& reply, uint32_t& code) {
  if (!reply.isObject() || !reply["code"].isUInt()) return kUnusableJson;
  return int32_t(code = reply["code"].asUInt());
}

int32_t ReadJmak(JmakRequest& r, const Json::Value& reply) {
  Welm::Take(reply, {{"errorTitle", r.m_errorTitle},
                     {"errorMsg", r.m_errorMessage},
                     {"jmak", r.m_jmak},
                     {"userId", r.m_userId}});
  return ReadCode(reply, r.m_code);
}

RequestPtr CreateLobbyRemoveChatRequest(CNVWebServiceContext& context, LobbyRemoveChatRequest& r) {
  Json::Value body, report;
  Welm::ParseJson(r.m_reportBody, report);
  body["action"] = r.m_action;
  body["organizerId"] = r.m_organizerId;
  body["organizerJid"] = r.m_organizerJid;
  body["channelJid"] = r.m_channelJid;
  body["messageJid"] = r.m_messageJid;
  body["messageTS"] = Json::Int64(r.m_messageTime);
  body["messageType"] = r.m_messageType;
  body["hasComment"] = r.m_hasComment;
  body["threadJid"] = r.m_threadJid;
  body["threadTS"] = Json::Int64(r.m_threadTime);
  body["threadType"] = r.m_threadType;
  body["posterId"] = r.m_posterId;
  body["txId"] = r.m_transactionId;
  body["reportToQuro"] = r.m_isReported;
  body["reportBody"] = report;
  Json::Value& files = body["fileId"] = Json::arrayValue;
  for (const Welm::CStringT& file : r.m_fileIds) files.append(file);
  return ToLobby(context, r, r.m_lobby, "clientapi/v1/lobby/removeChat").Json(body).Finish();
}

int32_t ReadRemovedChat(LobbyRemoveChatRequest&, const Json::Value& reply) {
  bool hasSucceeded = false;
  Welm::Take(reply, {{"success", hasSucceeded}});
  return hasSucceeded ? 0 : kUnusableJson;
}

RequestPtr CreateJoinCheckRequest(CNVWebServiceContext& context, JoinCheckRequest& r) {
  Json::Value body;
  for (const JoinCheckItem& item : r.m_items) {
    Json::Value& link = body["data"].append({});
    link["key"] = item.m_key;
    link["url"] = item.m_url;
  }
  return ToLobby(context, r, {}, "clientapi/v1/join/check")
      .RefuseIf(r.m_items.empty())
      .Json(body)
      .Finish();
}

void ReadJoinCheck(JoinCheckRequest& r, const Json::Value& reply) {
  if (!reply.isArray()) return;
  for (const Json::Value& element : reply) {
    Welm::CStringT key, status;
    Welm::Take(element, {{"key", key}, {"status", status}});
    const auto item = std::ranges::find(r.m_items, key, &JoinCheckItem::m_key);
    if (item != r.m_items.end()) item->m_isChecked = status != "0";
  }
}

RequestPtr CreateLobbyBackJmakRequest(CNVWebServiceContext& context, LobbyBackJmakRequest& r) {
  Json::Value body;
  body["meetingNumber"] = r.m_meetingNumber;
  body["uniqueId"] = r.m_uniqueId;
  body["url"] = r.m_lobby.m_url;
  return ToLobby(context, r, r.m_lobby, "clientapi/v1/lobby/back/jmak")
      .Json(body)
      .VersionHeader()
      .HeaderIfSet(kWindowToken, r.m_lobby.m_windowToken.Reveal())
      .Finish();
}

int32_t ReadWayBack(LobbyBackJmakRequest& r, const Json::Value& reply) {
  Welm::Take(reply, {{"actionType", r.m_actionType}, {"webdata", r.m_webData}});
  return ReadCode(reply, r.m_code);
}

RequestPtr CreateLobbyRefreshTokenRequest(CNVWebServiceContext& context,
                                          LobbyRefreshTokenRequest& r) {
  constexpr std::string_view kPath = "clientapi/v1/lobby/refresh/token";
  Draft draft = r.m_baseUrl.empty() ? ToLobby(context, r, r.m_lobby, kPath)
                                    : Post(context, WithHttps(r.m_baseUrl), kPath);
  return draft.EndsWithOwner()
      .Json({})
      .Header(kWindowToken, r.m_lobby.m_windowToken.Reveal())
      .HeaderIfSet(kGuestToken, r.m_guestAccessToken.Reveal())
      .Finish();
}

int32_t ReadLobbyToken(LobbyRefreshTokenRequest& r, const Json::Value& reply) {
  Json::Value extension;
  r.m_newWindowToken.Clear();
  Welm::Take(reply, {{"lobbyWindowToken", r.m_newWindowToken},
                     {"refreshTime", r.m_refreshTime},
                     {"error", r.m_error},
                     {"extension", extension}});
  Welm::Take(extension, {{"lobbyErrorUrl", r.m_lobbyErrorUrl},
                         {"routeToNewLobbyError", r.m_routesToNewLobbyError}});
  return r.m_newWindowToken.IsEmpty() ? kUnusableJson : 0;
}

RequestPtr CreateFileAccessTokenRequest(CNVWebServiceContext& context, FileAccessTokenRequest& r) {
  Json::Value body;
  if (!r.m_eventId.empty()) body["eventId"] = r.m_eventId;
  body["fileId"] = r.m_fileId;
  body["source"] = r.m_source;
  return ToLobby(context, r, r.m_lobby, "clientapi/v1/file/accessToken")
      .Json(body)
      .Header(kWindowToken, r.m_lobby.m_windowToken.Reveal())
      .Finish();
}

int32_t ReadFileAccessToken(FileAccessTokenRequest& r, const Json::Value& reply) {
  r.m_accessToken.Clear();
  Welm::Take(reply,
             {{"fileId", r.m_fileId}, {"accessToken", r.m_accessToken}, {"source", r.m_source}});
  return r.m_accessToken.IsEmpty() ? kUnusableJson : 0;
}

RequestPtr CreateLobbyLogoutRequest(CNVWebServiceContext& context, LobbyLogoutRequest& r) {
  return ToLobby(context, r, r.m_lobby, "clientapi/v1/lobby/logout")
      .Json({})
      .Header("X-Auth-Token", r.m_authToken.Reveal())
      .VersionHeader()
      .HeaderIfSet(kWindowToken, r.m_lobby.m_windowToken.Reveal())
      .Finish();
}

template <class Request>
int32_t ReadCodeAlone(Request&, const Json::Value& reply) {
  uint32_t code = 0;
  return ReadCode(reply, code);
}

RequestPtr CreateSessionPreviewRequest(CNVWebServiceContext& context, SessionPreviewRequest& r) {
  const Welm::CStringT& ownServer = context.m_previewServerURL;
  Json::Value body;
  body["action"] = r.m_action;
  body["meetingNumber"] = r.m_meetingNumber;
  return Post(context, ownServer.empty() ? context.GetDomainRecord(0).onQuroDomain : ownServer,
              "clientapi/v1/session_preview")
      .Json(body)
      .Header("Authorization", "Bearer " + r.m_bearerToken.Reveal())
      .Finish();
}

void ReadSessionPreview(SessionPreviewRequest& r, const Json::Value& reply) {
  r.m_message.clear();
  Welm::Take(reply, {{"code", r.m_code}, {"message", r.m_message}});
}

RequestPtr CreatePreLobbyTrackingRequest(CNVWebServiceContext& context,
                                         PreLobbyTrackingRequest& r) {
  Json::Value body;
  body["lobbyUrl"] = r.m_lobby.m_url;
  body["progressCode"] = r.m_progressCode;
  body["status"] = r.m_status;
  body["extMsg"] = r.m_extraMessage;
  return ToLobby(context, r, r.m_lobby, "clientapi/v1/pre/lobby/tracking")
      .Json(body)
      .Header(kTrackingId, r.m_trackingId)
      .VersionHeader()
      .HeaderIfSet(kWindowToken, r.m_lobby.m_windowToken.Reveal())
      .Finish();
}

constexpr TypedRow kRows[] = {
    Row<CreateHdJmakRequest>(62, FromReply<ReadHdJmak>),
    Row<CreateJmakRequest>(63, FromJson<ReadJmak, kOnlyAfterSuccess>),
    Row<CreateLobbyRemoveChatRequest>(64, FromJson<ReadRemovedChat, kOnlyAfterSuccess>),
    Row<CreateJoinCheckRequest>(65, FillFromJson<ReadJoinCheck>),
    Row<CreateLobbyBackJmakRequest>(67, FromJson<ReadWayBack, kOnlyAfterSuccess>),
    Row<CreateLobbyRefreshTokenRequest>(69, FromJson<ReadLobbyToken, kAtAnyStatus>),
    Row<CreateFileAccessTokenRequest>(85, FromJson<ReadFileAccessToken, kAtAnyStatus>),
    Row<CreateLobbyLogoutRequest>(234, FromJson<ReadCodeAlone<LobbyLogoutRequest>, kUnlessEmpty>),
    Row<CreateSessionPreviewRequest>(
        236, FillFromJson<ReadSessionPreview, &SessionPreviewRequest::m_message>),
    Row<CreatePreLobbyTrackingRequest>(
        238, FromJson<ReadCodeAlone<PreLobbyTrackingRequest>, kUnlessEmpty>),
};

}  // namespace

const std::span<const TypedRow> g_joinRequests = kRows;
