// Replies that are one object of keys and simple values. Numbers and truth values stay as they are
// written.
#pragma once

#include <map>

#include "platform/text.h"

using FlatJson = std::map<Welm::CStringT, Welm::CStringT>;

/// False, and nothing in it, for a text without braces around it.
bool ParseFlatJsonObject(FlatJson& values, const Welm::CStringT& text);

/// A key that isn't there leaves the value alone.
void GetFlatJsonValue(const FlatJson& values, const Welm::CStringT& key, Welm::CStringT& value);
