#include "httprequest/request_types.h"

#include <algorithm>
#include <iterator>

#include "httprequest/transfer_library.h"

namespace NV_webservice::httprequest {
namespace {

using T = RequestTypeTraits;

/// In ascending order of types.
constexpr T kTypes[] = {
    {.type = 1, .freshConnection = true},                         // a sign-in
    {.type = 5, .freshConnection = true},                         // unused: the start of a meeting
    {.type = 6, .freshConnection = true},                         // unused: joining one
    {.type = 17, .neverOwnServer = true, .noCertWarning = true},  // a download
    {.type = 22, .noCertWarning = true},                          // the client's log files
    {.type = 23, .noCertWarning = true},                          // meetings prepared ahead
    {.type = 24, .currentTransfer = true},                        // a watched download
    {.type = 25, .noCertWarning = true},                          // unused: log records of commands
    {.type = 28, .noCertWarning = true},                          // a ping of the web server
    {.type = 29, .noCertWarning = true},                          // unused: a log record
    {.type = 36, .noCertWarning = true},                          // release notes
    {.type = 81, .handOver = T::kAlways},                         // an upload for the chat
    {.type = 82, .handOver = T::kWhenKept},  // a download for the chat, or from a link
    // A download that can go on where it stopped.
    {.type = 96,
     .neverOwnServer = true,
     .handOver = T::kWhenKept,
     .handOverFlags = commuter::kSingleStream},
    {.type = 104, .noCertWarning = true},         // unused
    {.type = 140, .freshConnection = true},       // unused
    {.type = 202, .noCertWarning = true},         // the web server's version file
    {.type = 252, .noCertWarning = true},         // a diagnosis of the network
    {.type = 253, .endsAfterCertificate = true},  // the same, up to the certificate
    // A file of the phone server.
    {.type = 315,
     .neverOwnServer = true,
     .handOver = T::kWhenKept,
     .handOverFlags = commuter::kSingleStream},
    {.type = kDownloadToBuffer, .handOver = T::kEvenUnwatched},
    {.type = 324, .handOver = T::kAlways},    // an upload for the phone
    {.type = 325, .handOver = T::kWhenKept},  // a download for the phone
    {.type = 604, .noSizeLimit = true},       // a part of a document's page
    {.type = 606, .noSizeLimit = true},       // a rendering of one
    {.type = 612, .noSizeLimit = true},       // an image of a document
    {.type = 622, .noSizeLimit = true},       // the users of a document
    {.type = kTypedRequest,
     .handOver = T::kWhenTypedId,
     .handOverFlags = commuter::kSingleStream,
     .handOverTypedId = 12012},
    {.type = kEmitterRequest, .handOver = T::kWhenKept},
};

static_assert(std::ranges::is_sorted(kTypes, {}, &T::type));

constexpr T kOrdinary;

}  // namespace

const RequestTypeTraits& TraitsOf(int32_t type) {
  const T* row = std::ranges::lower_bound(kTypes, type, {}, &T::type);
  return row != std::end(kTypes) && row->type == type ? *row : kOrdinary;
}

}  // namespace NV_webservice::httprequest
