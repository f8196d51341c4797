// Joins the verifier of server certificates to a libcurl handle.
#pragma once

#include <json/value.h>

#include "include/ssl_verify_info.h"
#include "platform/text.h"

namespace qbtls {

class Curl {
 public:
  /// From now on every handshake of the handle, and of its duplicates, is judged. The object must
  /// outlive the handle's transfers.
  void Configure(void* easyHandle, const Welm::CStringT& url, const SSLVerifyInfo& settings,
                 bool isOwnServer, const Welm::CStringT& proxyHost = {});

  // About the last handshake.

  /// 0, 1, 2: TLS 1.0 to 1.2; 10: another or none.
  int32_t GetTLSVersion() const { return 10; }
  /// The refused certificate as "key:value;" texts; empty when there is none.
  Welm::CStringT GetCertInfo(const Welm::CStringT& host) const;
  /// Adds what is known about a refused certificate to the record of a transfer.
  void Report(Json::Value& diagnostics) const;
};

}  // namespace qbtls
