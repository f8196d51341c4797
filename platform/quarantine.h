// The mark of files that came from elsewhere. The system asks the user before it opens one.
#pragma once

#include <cstdint>

#include "platform/text.h"

namespace Welm {

enum QuarantineResult : int32_t { kMarked = 0, kNotMarked = 1, kNoFile = 4 };

/// An empty file needs no mark, and counts as none.
QuarantineResult SetQuarantineAttribute(const CStringT& path);

}  // namespace Welm
