// The signed-in user as the host describes him.
#pragma once

#include <cstdint>

#include "platform/text.h"

struct UserRecord_s {
  Welm::CStringT text1, text2;  // the host's own; the module keeps them only
  Welm::CStringT text3, text4;  // his id and that of his account, as his last sign-in has told them
  Welm::CSensitiveStringT webToken;
  /// How he has signed in. 0: Facebook; 2: Google; 11: phone; 24: OAuth; 27: Microsoft; 97: device
  /// id; 100: e-mail and password; 101: SSO; 102: not known.
  int32_t loginKind = 102;
  int32_t number2 = 0;                  // the host's own
  Welm::CSensitiveStringT accessToken;  // for starting and joining meetings
};
