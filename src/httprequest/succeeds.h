// Work that may run out of memory, where no exception may pass: libcurl's callbacks and threads.
#pragma once

#include <exception>

namespace NV_webservice::httprequest {

/// What the work returns; false when it throws.
template <class Work>
bool Succeeds(const Work& work) {
  try {
    return work();
  } catch (const std::exception&) {
    return false;
  }
}

}  // namespace NV_webservice::httprequest
