// Rooms and the systems that stand in them.
#pragma once

#include "base_request.h"
#include "records/catalogue.h"

/// The rooms of the signed-in user.
struct MyRoomsRequest : BaseRequest {
  MyRoomsRequest() : BaseRequest(36) {}

  std::vector<MyRoomItem> m_rooms;
};

/// What a room system needs to sign in. It is named by its share key, its JID or both.
struct RoomInfoRequest : BaseRequest {
  RoomInfoRequest() : BaseRequest(37) {}

  Welm::CSensitiveStringT m_shareKey;
  Welm::CStringT m_jid;
  bool m_flag = false;

  Welm::CSensitiveStringT m_roomKey;
  RoomInfoData m_info;
  Welm::CStringT m_optionRoomJid;
  Welm::CStringT m_extensionNumber;
  Welm::CStringT m_phoneNumbers;
  Welm::CStringT m_domain;
};

struct NakClientRequest : BaseRequest {
  NakClientRequest() : BaseRequest(38) {}

  Welm::CStringT m_jid;
  Welm::CStringT m_source;

  Welm::CStringT m_errorMessage;
  Welm::CSensitiveStringT m_nak;
};

/// Does something with a room that the client is paired with.
struct PairedActionRequest : BaseRequest {
  PairedActionRequest() : BaseRequest(44) {}

  int32_t m_action = 0;  // 1 to 4
  Welm::CStringT m_deviceCode;
  Welm::CStringT m_objectId;
  Welm::CStringT m_extension;

  Welm::CSensitiveStringT m_authorizationCode;
  Welm::CSensitiveStringT m_meetingToken;
};

struct RoomConnection {
  Welm::CStringT m_userJid;
  Welm::CStringT m_groupId;
  Welm::CStringT m_clientId;
  Welm::CStringT m_serverUrl;
  Welm::CSensitiveStringT m_token;
};

struct RoomConnectInfoRequest : BaseRequest {
  RoomConnectInfoRequest() : BaseRequest(45) {}

  Welm::CSensitiveStringT m_accessToken;
  Welm::CStringT m_deviceId;
  Welm::CStringT m_clientType;

  Welm::CStringT m_message;
  RoomConnection m_connection;
};

struct RoomListItem {
  Welm::CStringT m_id;
  Welm::CStringT m_name;
  Welm::CStringT m_roomId;
};

/// A page of the account's rooms. Sent again, the same request asks for the next page and adds to
/// the list.
struct RoomListRequest : BaseRequest {
  RoomListRequest() : BaseRequest(13002) {}

  enum Kind : int32_t { kAll, kKiosks, kRooms, kWhiteboards, kSchedulingDisplays, kDigitalSignage };

  Welm::CStringT m_nextPageToken;  // empty: the first page
  int32_t m_pageSize = 0;
  Welm::CSensitiveStringT m_bearerToken;
  int32_t m_kind = kAll;

  std::vector<RoomListItem> m_rooms;
};

/// How another program reaches a room.
struct RoomConnectionInfoRequest : BaseRequest {
  RoomConnectionInfoRequest() : BaseRequest(13003) {}

  enum Way : int32_t { kLocalNetwork = 1, kInternet = 2 };

  int32_t m_way = 0;
  Welm::CSensitiveStringT m_bearerToken;
  Welm::CStringT m_roomId;
  Welm::CStringT m_deviceId;

  Welm::CSensitiveStringT m_sessionToken;
  Welm::CStringT m_nodeId;
  Welm::CStringT m_serverUrl;
  Welm::CSensitiveStringT m_roomToken;
  Welm::CStringT m_publicKey;
  Welm::CStringT m_encryptionAlgorithm;
  bool m_supportsOtherControllers = false;
};
