// The types that records are made of.
#pragma once

#include <bitset>
#include <concepts>
#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "platform/text.h"
#include "platform/time.h"

/// A value that may be absent. Absent, empty and 0 are three things, and all three reach the wire.
template <class T>
struct Optional {
  bool present = false;
  T value{};

  /// Assigning a value makes it present; assigning `{}` makes it absent and forgets the old value.
  template <class U>
  requires std::assignable_from<T&, U> Optional& operator=(U&& from) {
    value = std::forward<U>(from);
    present = true;
    return *this;
  }

  /// Marks it present and hands out the value to be filled.
  T& Fill() {
    present = true;
    return value;
  }
};

template <class T>
using OptionalField = Optional<T>;
