// What the example's web service answers to the host's tour, a file for each area:
//
//   const TourScript kHuddles([](WebService& web) { web.On("/conf/detail/spots", …); });
#pragma once

#include <vector>

#include "tests/support/session_key_pair.h"
#include "tests/support/web_service.h"

class TourScript {
 public:
  using Write = void (*)(WebService& web);

  explicit TourScript(Write write) { All().push_back(write); }

  /// With them, the service reads what clients have sealed.
  static const SessionKeyPair& Keys() {
    static const SessionKeyPair keys(1024);  // all that it protects is the password of an example
    return keys;
  }

  static void WriteAll(WebService& web) {
    for (const Write write : All()) write(web);
  }

 private:
  static std::vector<Write>& All() {
    static std::vector<Write> scripts;
    return scripts;
  }
};
