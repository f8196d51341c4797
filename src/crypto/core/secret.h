// A text for keys, shared secrets and padded plain texts: its bytes are overwritten before their
// memory is freed. Unlike CSensitiveStringT it can be handed to whatever fills or reads a text.
#pragma once

#include "platform/text.h"

namespace crypto {

class Secret : public Welm::CStringT {
 public:
  Secret() = default;
  explicit Secret(std::string_view bytes) : CStringT(bytes) {}
  Secret(const Secret&) = default;
  ~Secret() { Welm::Cleanse(*this); }

  Secret& operator=(const Secret& other) {
    if (this != &other) *this = std::string_view(other);
    return *this;
  }
  Secret& operator=(std::string_view bytes) {
    Welm::Cleanse(*this);
    assign(bytes);
    return *this;
  }
};

}  // namespace crypto
