// What is special about some request types. All that the engine knows about types stands here.
#pragma once

#include <cstdint>

namespace NV_webservice::httprequest {

struct RequestTypeTraits {
  /// When the transfer library gets a request, provided that it takes requests at all.
  enum HandOver : uint8_t {
    kWhenForced,     // only when the caller of the submission asks for it
    kWhenKept,       // when a partial file is kept, since only then there is something to resume
    kWhenTypedId,    // when the request was built from `typedRequestId`
    kAlways,         // when it takes requests
    kEvenUnwatched,  // always, whatever the runner's mode
  };

  int32_t type = 0;

  bool freshConnection = false;
  bool noSizeLimit = false;           // its replies may pass the cap
  bool neverOwnServer = false;        // foreign TLS rules even for the product's own hosts
  bool noCertWarning = false;         // a refused certificate is not shown to the user
  bool currentTransfer = false;       // PauseCurrentTransfers may hold it
  bool endsAfterCertificate = false;  // it only wants to know whether the certificate is accepted

  HandOver handOver = kWhenForced;
  int32_t handOverFlags = 0;
  int32_t handOverTypedId = 0;
};

constexpr int32_t kTypedRequest = 888;    // carries a typed request
constexpr int32_t kEmitterRequest = 890;  // carries an emitter's entity
constexpr int32_t kDownloadToBuffer = 317;

/// The traits of a type; all false for one without peculiarities.
const RequestTypeTraits& TraitsOf(int32_t type);

}  // namespace NV_webservice::httprequest
