// Asks the key service of end-to-end encryption for new tokens.
#pragma once

#include "base_request.h"

class E2EKmsRefreshTokenRequest : public BaseRequest {
 public:
  E2EKmsRefreshTokenRequest() : BaseRequest(108) {}

  Welm::CSensitiveStringT m_refreshToken;
  Welm::CStringT m_keyServiceUrl;

  // The reply.
  Welm::CSensitiveStringT m_newToken;
  Welm::CSensitiveStringT m_newRefreshToken;
};
