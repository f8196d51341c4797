// Random identifiers.
#pragma once

#include "platform/text.h"

namespace Welm {

class WelmGUID {
 public:
  /// A new random one.
  WelmGUID() : WelmGUID("") {}

  /// Carries the given identifier; an empty text gives a new random one.
  explicit WelmGUID(std::string_view text);

  /// Form 0: {0A1B2C3D-…}; form 1: the same without braces. A text that was no GUID comes as it is.
  CStringT GetStr(int form = 0) const;

 private:
  std::string m_digits;  // 0A1B2C3D-4E5F-6071-8293-A4B5C6D7E8F9, or the odd text that was given
  bool m_isGuid = true;
};

}  // namespace Welm
