// Tokens for services of the product and of others, and small questions to them.
#pragma once

#include <map>

#include "base_request.h"
#include "records/catalogue.h"
#include "records/server_domains.h"
#include "session_token_set.h"

/// How the account classifies what its users write.
struct GetClassificationsRequest : BaseRequest {
  GetClassificationsRequest() : BaseRequest(41) {}

  ClassificationListData m_classifications;
};

struct OAuthToken {
  Welm::CSensitiveStringT m_accessToken;
  int32_t m_expiresIn = 0;  // seconds
  Welm::CStringT m_tokenType;
  Welm::CSensitiveStringT m_idToken;
};

struct OAuthAuthorizationCodeRequest : BaseRequest {
  OAuthAuthorizationCodeRequest() : BaseRequest(58) {}

  Welm::CSensitiveStringT m_codeVerifier;
  Welm::CStringT m_clientId;
  Welm::CSensitiveStringT m_code;
  Welm::CStringT m_tokenEndpoint;
  Welm::CStringT m_redirectUri;

  OAuthToken m_token;
  Welm::CSensitiveStringT m_refreshToken;
};

struct OAuthRefreshTokenRequest : BaseRequest {
  OAuthRefreshTokenRequest() : BaseRequest(59) {}

  Welm::CSensitiveStringT m_refreshToken;  // a new one replaces it
  Welm::CStringT m_clientId;
  Welm::CStringT m_tokenEndpoint;

  OAuthToken m_token;
};

/// What a user tells of himself at first. Only the result counts.
struct SetProfileInfoRequest : BaseRequest {
  SetProfileInfoRequest() : BaseRequest(79) {}

  Welm::CStringT m_displayName;
  Welm::CStringT m_jobTitle;
  Welm::CStringT m_timeZone;
};

/// Which servers an event's documents are on. Result 200: the reply names none.
struct QeConfigsRequest : BaseRequest {
  QeConfigsRequest() : BaseRequest(86) {}

  Welm::CStringT m_ein;

  DocumentDomainsData m_domains;
};

struct QueryMsgBscInfoRequest : BaseRequest {
  QueryMsgBscInfoRequest() : BaseRequest(87) {}

  // The server's own numbers, passed on as they are.
  int64_t m_tcFeatureBits = 0;
  int64_t m_mcFeatureBits = 0;
  uint32_t m_stat = 0;

  Welm::CStringT m_reply;  // JSON
};

/// Moves the signed-in user to another cluster, which gives him new keys.
struct ClusterSwitchRequest : BaseRequest {
  ClusterSwitchRequest() : BaseRequest(104) {}

  Welm::CStringT m_clusterUrl;
  Welm::CStringT m_id;  // the user's; the reply doesn't count for anybody else
  Welm::CSensitiveStringT m_token;

  SessionTokenSet_s m_keys;
  Welm::CSensitiveStringT m_dsKey;
  Welm::CSensitiveStringT m_xmppToken;
  Welm::CStringT m_pushNotificationUrl;
  ServerDomainInfo m_domains;
};

/// Of the mailbox at Exchange.
struct ExchangeTokenRequest : BaseRequest {
  ExchangeTokenRequest() : BaseRequest(101) {}

  ExchangeTokenData m_token;
};

/// Of the mailbox at Microsoft Graph.
struct EwsTokenRequest : BaseRequest {
  EwsTokenRequest() : BaseRequest(149) {}

  GraphTokenData m_token;
};

struct SaveBoRequest : BaseRequest {
  SaveBoRequest() : BaseRequest(237) {}

  Welm::CStringT m_breakoutRooms;
  Welm::CStringT m_groupName;
  Welm::CSensitiveStringT m_token;
  bool m_applyToAll = false;

  int32_t m_errorCode = 0;
  Welm::CStringT m_errorMessage;
};

struct TextApiRequest : BaseRequest {
  TextApiRequest() : BaseRequest(4201) {}

  Welm::CStringT m_session;
  Welm::CStringT m_source;  // as the service has it afterwards, and so are the next two
  Welm::CStringT m_destination;
  Welm::CStringT m_text;

  int32_t m_code = 0;
  Welm::CStringT m_reason;
};

/// Passes a request on to an app of the account.
struct AppMeshRequest : BaseRequest {
  AppMeshRequest() : BaseRequest(11101) {}

  Welm::CStringT m_baseUrl;
  Welm::CSensitiveStringT m_bearerToken;
  Welm::CStringT m_clusterId;
  Welm::CStringT m_body;  // JSON
  std::map<Welm::CStringT, Welm::CStringT> m_headers;

  Welm::CStringT m_reply;
};
