// The keys that servers give a signed-in client, each for one service.
#pragma once

#include <cstdint>

#include "platform/text.h"

struct SessionTokenSet_s {
  Welm::CSensitiveStringT qak;  // the web session id
  int32_t qakLifetime = 7140;   // seconds
  uint32_t eltLifetime = 0;     // until the user is signed out; 0: never
  Welm::CSensitiveStringT fileQak;
  Welm::CSensitiveStringT nwsQak;
  Welm::CSensitiveStringT otherKey;
  int32_t otherLifetime = 7140;
  Welm::CSensitiveStringT fileReadQak;
  Welm::CSensitiveStringT eak;
  Welm::CSensitiveStringT cak;
  Welm::CSensitiveStringT qsak;
  Welm::CSensitiveStringT nlk;
  Welm::CSensitiveStringT webToken;
};
