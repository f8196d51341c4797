#include "catalogue/rooms.h"

#include <request.pb.h>
#include <response.pb.h>

#include "areas/catalogue/catalogue.h"
#include "core/constants.h"
#include "model/options.h"
#include "platform/json.h"
#include "records/catalogue_proto.h"
#include "requests/draft.h"
#include "requests/typed_row.h"
#include "serialize/record.h"

namespace {

using com::norvane::webapp::proto::Response;

Draft ToRoomService(CNVWebServiceContext& context, const BaseRequest& r, std::string_view path) {
  return Post(context, context.GetNWSWebServerURL(r.m_typedRequestId), path);
}

RequestPtr CreateMyRoomsRequest(CNVWebServiceContext& context, MyRoomsRequest& r) {
  return ToRoomService(context, r, "qp/my/rooms").Finish();
}

void ReadMyRooms(MyRoomsRequest& r, const Response& reply) {
  Append(reply.profile().rooms(), r.m_rooms);
}

RequestPtr CreateRoomInfoRequest(CNVWebServiceContext& context, RoomInfoRequest& r) {
  Draft draft = ToRoomService(context, r, "qp/roominfo/get");
  const Welm::CStringT shareKey = draft.Reveal(r.m_shareKey);
  com::norvane::webapp::proto::Request body;
  auto& room = *body.mutable_quropresence();
  if (!shareKey.empty()) room.set_skey(Utf8(shareKey));
  if (!r.m_jid.empty()) room.set_jid(Utf8(r.m_jid));
  room.set_boolvalue9(r.m_flag);
  return draft.RefuseIf(shareKey.empty() && r.m_jid.empty()).Proto(body).Finish();
}

void ReadRoomInfo(RoomInfoRequest& r, const Response& reply) {
  if (reply.has_qhkeychars()) {
    r.m_roomKey = reply.qhkeychars();
  } else if (reply.has_qhkey()) {
    r.m_roomKey = reply.qhkey();
  }
  FromProtoToData(reply.profile(), r.m_info);
  Take(reply.profile().keyvaloptions67(), {{"room_extension_number", r.m_extensionNumber},
                                           {"room_jid", r.m_optionRoomJid},
                                           {"room_phone_numbers", r.m_phoneNumbers},
                                           {"domain", r.m_domain}});
}

RequestPtr CreateNakClientRequest(CNVWebServiceContext& context, NakClientRequest& r) {
  return ToRoomService(context, r, "nws/common/1.0/nak/client")
      .Needs(r.m_jid)
      .Needs(r.m_source)
      .Param("src", r.m_source)
      .Param("jid", r.m_jid)
      .Finish();
}

int32_t ReadNak(NakClientRequest& r, const Json::Value& reply) {
  int32_t code = kUnusableJson;
  r.m_errorMessage.clear();
  r.m_nak.Clear();
  Welm::Take(reply, {{"errorCode", code}});
  if (code == 0) Welm::Take(reply, {{"result", r.m_nak}});
  if (code != kUnusableJson) Welm::Take(reply, {{"errorMessage", r.m_errorMessage}});
  return code;
}

RequestPtr CreatePairedActionRequest(CNVWebServiceContext& context, PairedActionRequest& r) {
  constexpr int32_t kLastAction = 4;
  Json::Value body;
  if (r.m_action > 0 && r.m_action <= kLastAction) body["type"] = std::to_string(r.m_action);
  body["dspc"] = r.m_deviceCode;
  if (!r.m_objectId.empty()) body["objectId"] = r.m_objectId;
  if (!r.m_extension.empty()) body["ext"] = r.m_extension;
  return ToRoomService(context, r, "nws/qh/1.0/core/qp/paired/action")
      .Needs(r.m_deviceCode)
      .Json(body)
      .Finish();
}

void ReadPairedAction(PairedActionRequest& r, const Response& reply) {
  if (reply.whiteboardauthcode().has_authcode()) {
    r.m_authorizationCode = reply.whiteboardauthcode().authcode();
  }
  if (reply.meeting().authorize_meeting().has_token()) {
    r.m_meetingToken = reply.meeting().authorize_meeting().token();
  }
}

RequestPtr CreateRoomConnectInfoRequest(CNVWebServiceContext& context, RoomConnectInfoRequest& r) {
  return ToRoomService(context, r, "nws/qh/1.0/core/room/connect/info")
      .Needs(r.m_accessToken)
      .Needs(r.m_deviceId)
      .Needs(r.m_clientType)
      .Header("authorization", "Bearer " + r.m_accessToken.Reveal())
      .Param("deviceId", r.m_deviceId)
      .Param("clientType", r.m_clientType)
      .Common({.tokenKind = 2})
      .Finish();
}

int32_t ReadRoomConnectInfo(RoomConnectInfoRequest& r, const Json::Value& reply) {
  int32_t code = kUnusableJson;
  Json::Value data;
  r.m_message.clear();
  Welm::Take(reply, {{"code", code}, {"message", r.m_message}, {"data", data}});
  if (code != 0) return code;
  if (!data.isObject()) return kUnusableJson;
  RoomConnection& to = r.m_connection = {};
  Welm::Take(data, {{"userJid", to.m_userJid},
                    {"serverUrl", to.m_serverUrl},
                    {"groupId", to.m_groupId},
                    {"token", to.m_token},
                    {"clientId", to.m_clientId}});
  return 0;
}

// The product's public service knows its caller by a token of its own.

RequestPtr CreateRoomListRequest(CNVWebServiceContext& context, RoomListRequest& r) {
  constexpr const char* kKinds[] = {"",
                                    "Kiosk",
                                    "QuroRoom",
                                    "StandaloneWhiteboard",
                                    "SchedulingDisplayOnly",
                                    "DigitalSignageOnly"};
  Draft draft = Get(context, g_ApiServiceHost, "v2/rooms");
  if (r.m_kind > 0 && r.m_kind < std::ssize(kKinds)) draft.Query("type", kKinds[r.m_kind]);
  draft.Needs(r.m_bearerToken).Query("page_size", r.m_pageSize);
  if (!r.m_nextPageToken.empty()) draft.Query("next_page_token", AsGiven(r.m_nextPageToken));
  return draft.Bearer(r.m_bearerToken.Reveal()).NoCommonHeaders().Finish();
}

bool ReadRoomPage(RoomListRequest& r, const Json::Value& page) {
  if (!page["page_size"].isInt()) return false;
  r.m_pageSize = page["page_size"].asInt();
  if (!page["next_page_token"].isString()) return false;
  r.m_nextPageToken = page["next_page_token"].asString();
  if (!page["rooms"].isArray()) return false;
  for (const Json::Value& room : page["rooms"]) {
    if (!room.isObject()) continue;
    RoomListItem& item = r.m_rooms.emplace_back();
    Welm::Take(room, {{"id", item.m_id}, {"name", item.m_name}, {"room_id", item.m_roomId}});
  }
  return true;
}

void ReadRoomList(RoomListRequest& r, Reply& reply) {
  if (r.m_result != 0) return;
  const Json::Value* const page = reply.Json();
  const bool isPage = page && page->isObject() && ReadRoomPage(r, *page);
  if (!isPage) r.m_result = int32_t(reply.Request().GetErrorCode());
}

RequestPtr CreateRoomConnectionInfoRequest(CNVWebServiceContext& context,
                                           RoomConnectionInfoRequest& r) {
  Draft draft = Get(context, g_ApiServiceHost, "v2/rooms");
  draft.Needs(r.m_bearerToken).RefuseIf(r.m_way == 0).Segment(AsGiven(r.m_roomId));
  draft.Path("sdk_connection_info");
  if (r.m_way == RoomConnectionInfoRequest::kLocalNetwork) draft.Query("type", "LAN");
  if (r.m_way == RoomConnectionInfoRequest::kInternet) {
    draft.Query("type", "WAN").Query("device_id", AsGiven(r.m_deviceId));
  }
  return draft.Bearer(r.m_bearerToken.Reveal()).NoCommonHeaders().Finish();
}

/// A refusal may bring a code of its own.
void ReadRoomConnectionInfo(RoomConnectionInfoRequest& r, Reply& reply) {
  const Json::Value* const json = reply.Json();
  if (r.m_result != 0) {
    int32_t code = 0;
    if (json) Welm::Take(*json, {{"code", code}});
    if (code != 0) r.m_result = code;
  } else if (json) {
    Welm::Take(*json, {{"server_url", r.m_serverUrl},
                       {"session_token", r.m_sessionToken},
                       {"node_id", r.m_nodeId},
                       {"room_token", r.m_roomToken},
                       {"public_key", r.m_publicKey},
                       {"encrypt_algorithm", r.m_encryptionAlgorithm},
                       {"support_third_party_controller", r.m_supportsOtherControllers}});
  } else if (!reply.Body().empty()) {
    r.m_result = kUnusableJson;
  }
}

constexpr TypedRow kRows[] = {
    Row<CreateMyRoomsRequest>(36, FromMessage<ReadMyRooms>),
    Row<CreateRoomInfoRequest>(37, FromMessage<ReadRoomInfo>),
    Row<CreateNakClientRequest>(38, FromJson<ReadNak>),
    Row<CreatePairedActionRequest>(44, FromMessage<ReadPairedAction>),
    Row<CreateRoomConnectInfoRequest>(45, FromJson<ReadRoomConnectInfo>),
    Row<CreateRoomListRequest>(13002, FromReply<ReadRoomList>),
    Row<CreateRoomConnectionInfoRequest>(13003, FromReply<ReadRoomConnectionInfo>),
};

}  // namespace

const std::span<const TypedRow> g_roomRequests = kRows;
