// The signed-in user as the host describes him.
#pragma once

#include <cstdint>

#include "platform/text.h"

struct UserRecord_s {
  Welm::CStringT text1, text2, text3, text4;  // the host's own; the module keeps them only
  Welm::CSensitiveStringT webToken;
  int32_t loginKind = 102;
  int32_t number2 = 0;
  Welm::CSensitiveStringT accessToken;  // for starting and joining meetings
};
