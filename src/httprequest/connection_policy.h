// The rules by which a request may connect.
#pragma once

#include <cstdint>

#include "platform/text.h"

namespace NV_webservice::httprequest {

/// Several requests race for one answer; this is the judge. It is asked on the worker thread, at
/// the moment a request could begin to send, and answers at once, under a lock of its own.
class IConnectionPKSink {
 public:
  virtual ~IConnectionPKSink() = default;
  /// Whether it is the first of its race.
  virtual bool OnRaceRequestWon(const Welm::CStringT& raceKey) = 0;
};

struct ConnectionPolicy {
  enum ProxyMode : int32_t { Automatic, NoProxy, ProxyMandatory };
  int32_t proxyMode = Automatic;

  int32_t racePart = 0;
  IConnectionPKSink* raceSink = nullptr;
  Welm::CStringT raceKey;  // the request's own id
  Welm::CStringT raceId;   // the id under which the race's result is reported
  int32_t raceLost = 0;    // both marks are set once the race is decided
  int32_t raceWon = 0;

  int32_t holdSend = 0;          // it may take as long as something moves
  int32_t proxyAuthPolicy = 0;   // a 401 concerns the proxy only when the proxy says so
  int32_t unrestrictedAuth = 0;  // logins follow redirects to other hosts, own headers don't
  int32_t skipProxyProblemCheck = 0;
  int32_t acceptCreated = 0;  // 201 counts as success
  int32_t proxyConfigured = 0;
  int32_t diagnostics = 0;  // keep a record of the transfer

  /// What builders start from.
  static ConnectionPolicy ForBuilders() {
    ConnectionPolicy policy;
    policy.proxyAuthPolicy = 1;
    return policy;
  }
};

}  // namespace NV_webservice::httprequest
