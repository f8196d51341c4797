// Requests of an agent of the product's contact centre.
#pragma once

#include "base_request.h"

enum ContactCentreRequestCode : int32_t {
  CCIWorker_Invalidate_CCISession = 14001,
  CCIWorker_Transfer_AcceptCall = 14002,
};

struct CCIRequest : BaseRequest {
  using Text = Welm::CStringT;
  using BaseRequest::BaseRequest;

  /// With any other status `m_success` stays false.
  virtual bool IsSuccessStatus(int32_t status) const { return status / 100 == 2; }

  Text m_serviceUrl;
  Welm::CSensitiveStringT m_accessToken;
  Text m_requestBody;  // JSON, of an accepted call

  // The reply.
  bool m_success = false;
  Text m_responseBody;
  Text m_replyRequestId;
  int32_t m_replyStatus = 0;
  Text m_trackingId;
};
