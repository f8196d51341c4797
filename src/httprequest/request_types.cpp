#include "httprequest/request_types.h"

#include <algorithm>
#include <iterator>

#include "httprequest/transfer_library.h"

namespace NV_webservice::httprequest {
namespace {

using T = RequestTypeTraits;

/// In ascending order of types.
constexpr T kTypes[] = {
    {.type = 1, .freshConnection = true},
    {.type = 5, .freshConnection = true},
    {.type = 6, .freshConnection = true},
    {.type = 17, .neverOwnServer = true, .noCertWarning = true},
    {.type = 22, .noCertWarning = true},
    {.type = 23, .noCertWarning = true},
    {.type = 24, .currentTransfer = true},
    {.type = 25, .noCertWarning = true},
    {.type = 28, .noCertWarning = true},
    {.type = 29, .noCertWarning = true},
    {.type = 36, .noCertWarning = true},
    {.type = 81, .handOver = T::kAlways},
    {.type = 82, .handOver = T::kWhenKept},
    {.type = 96,
     .neverOwnServer = true,
     .handOver = T::kWhenKept,
     .handOverFlags = commuter::kSingleStream},
    {.type = 104, .noCertWarning = true},
    {.type = 140, .freshConnection = true},
    {.type = 202, .noCertWarning = true},
    {.type = 252, .noCertWarning = true},
    {.type = 253, .endsAfterCertificate = true},
    {.type = 315,
     .neverOwnServer = true,
     .handOver = T::kWhenKept,
     .handOverFlags = commuter::kSingleStream},
    {.type = kDownloadToBuffer, .handOver = T::kEvenUnwatched},
    {.type = 324, .handOver = T::kAlways},
    {.type = 325, .handOver = T::kWhenKept},
    {.type = 604, .noSizeLimit = true},
    {.type = 606, .noSizeLimit = true},
    {.type = 612, .noSizeLimit = true},
    {.type = 622, .noSizeLimit = true},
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
