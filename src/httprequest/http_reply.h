// What came of a request. The worker fills it; the request receives it on the host thread when the
// engine hands the request back, so neither has to lock it.
#pragma once

#include <json/value.h>

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "include/transfer_statistics.h"
#include "platform/text.h"

namespace NV_webservice::httprequest {

/// In place of the status of a good answer that hasn't arrived whole.
constexpr int32_t kBrokenOff = -1;

struct HttpReply {
  /// The HTTP status; 0 when no answer came.
  int32_t status = 0;
  int32_t curlCode = 0;
  int32_t osError = 0;
  Welm::CStringT redirectedTo;  // the URL that answered; empty when it is the request's own

  std::vector<Welm::CStringT> headerLines;  // without line ends
  std::string body;

  Welm::CStringT localPath;  // where a download ended up
  Welm::CStringT downloadSha256;
  bool downloadComplete = false;
  int64_t uploadedBytes = 0;

  Welm::CStringT localIp;
  int32_t tlsVersion = 10;  // 0, 1, 2: TLS 1.0 to 1.2; 10: another or none
  Welm::CStringT certInfo;  // of a refused certificate: "key:value;" for each property

  bool raceWon = false;
  bool raceLost = false;

  TransferStatistics_s statistics;
  std::shared_ptr<Json::Value> diagnostics;  // only when the policy asks for it
};

}  // namespace NV_webservice::httprequest
