// The steps around joining a meeting: links, the lobby and its tokens.
#pragma once

#include <vector>

#include "base_request.h"

/// The lobby that the user waits in. Without a window token he waits in none, and the usual service
/// answers.
struct LobbyPass {
  Welm::CSensitiveStringT m_windowToken;
  Welm::CStringT m_url;
};

/// What a meeting link leads to. `m_actionType` and what follows say what the client does next.
struct HdJmakRequest : BaseRequest {
  HdJmakRequest() : BaseRequest(62) {}

  Welm::CStringT m_meetingLink;
  Welm::CSensitiveStringT m_guestAccessToken;
  Welm::CStringT m_baseUrl;  // empty: the usual service

  struct Result {
    Welm::CSensitiveStringT m_jmak;
    Welm::CStringT m_errorTitle;
    Welm::CStringT m_errorMessage;
    Welm::CStringT m_actionType;
    Welm::CStringT m_webData;
    Welm::CStringT m_url;
    Welm::CStringT m_buttonText;
    Welm::CStringT m_buttonUrl;
    Welm::CStringT m_webViewUrl;
    Welm::CStringT m_encryption;
    Welm::CStringT m_webViewAction;
  } m_reply;
  Welm::CStringT m_trackingId;
};

struct JmakRequest : BaseRequest {
  JmakRequest() : BaseRequest(63) {}

  Welm::CStringT m_eventId;
  Welm::CStringT m_ticketId;
  Welm::CStringT m_sessionId;
  Welm::CStringT m_extension;
  LobbyPass m_lobby;

  uint32_t m_code = 0;
  Welm::CSensitiveStringT m_jmak;
  Welm::CStringT m_errorTitle;
  Welm::CStringT m_errorMessage;
  Welm::CStringT m_userId;
};

/// Takes a message out of the lobby's chat, or reports it.
struct LobbyRemoveChatRequest : BaseRequest {
  LobbyRemoveChatRequest() : BaseRequest(64) {}

  int32_t m_action = 0;  // the server's own number
  Welm::CStringT m_organizerId;
  Welm::CStringT m_organizerJid;
  Welm::CStringT m_channelJid;
  Welm::CStringT m_messageJid;
  int64_t m_messageTime = 0;
  Welm::CStringT m_messageType;
  int32_t m_hasComment = 0;
  Welm::CStringT m_threadJid;
  int64_t m_threadTime = 0;
  Welm::CStringT m_threadType;
  Welm::CStringT m_posterId;
  Welm::CStringT m_transactionId;
  int32_t m_isReported = 0;
  std::vector<Welm::CStringT> m_fileIds;
  Welm::CStringT m_reportBody;  // JSON
  LobbyPass m_lobby;
};

struct JoinCheckItem {
  Welm::CStringT m_key;
  Welm::CStringT m_url;
  bool m_isChecked = false;  // the answer
};

/// Which of several links may be joined.
struct JoinCheckRequest : BaseRequest {
  JoinCheckRequest() : BaseRequest(65) {}

  std::vector<JoinCheckItem> m_items;
};

struct LobbyBackJmakRequest : BaseRequest {
  LobbyBackJmakRequest() : BaseRequest(67) {}

  Welm::CStringT m_meetingNumber;
  Welm::CStringT m_uniqueId;
  LobbyPass m_lobby;

  uint32_t m_code = 0;
  Welm::CStringT m_actionType;
  Welm::CStringT m_webData;
};

struct LobbyRefreshTokenRequest : BaseRequest {
  LobbyRefreshTokenRequest() : BaseRequest(69) {}

  LobbyPass m_lobby;
  Welm::CSensitiveStringT m_guestAccessToken;
  Welm::CStringT m_baseUrl;  // empty: the lobby's own

  Welm::CSensitiveStringT m_newWindowToken;
  int64_t m_refreshTime = 0;
  Welm::CStringT m_error;
  Welm::CStringT m_lobbyErrorUrl;
  bool m_routesToNewLobbyError = false;
};

struct FileAccessTokenRequest : BaseRequest {
  FileAccessTokenRequest() : BaseRequest(85) {}

  LobbyPass m_lobby;
  Welm::CStringT m_eventId;
  Welm::CStringT m_fileId;  // as the service has it afterwards, and so is the source
  Welm::CStringT m_source;

  Welm::CSensitiveStringT m_accessToken;
};

struct LobbyLogoutRequest : BaseRequest {
  LobbyLogoutRequest() : BaseRequest(234) {}

  Welm::CSensitiveStringT m_authToken;
  LobbyPass m_lobby;
};

struct SessionPreviewRequest : BaseRequest {
  SessionPreviewRequest() : BaseRequest(236) {}

  Welm::CStringT m_meetingNumber;
  Welm::CSensitiveStringT m_bearerToken;
  uint32_t m_action = 0;  // the server's own number

  int32_t m_code = 0;
  Welm::CStringT m_message;
};

/// Tells the lobby how far the client has got on its way into the meeting.
struct PreLobbyTrackingRequest : BaseRequest {
  PreLobbyTrackingRequest() : BaseRequest(238) {}

  Welm::CStringT m_trackingId;
  // The server's own numbers, passed on as they are.
  uint32_t m_progressCode = 0;
  uint32_t m_status = 0;
  Welm::CStringT m_extraMessage;
  LobbyPass m_lobby;
};
