// JSON that requests carry.
#pragma once

#include <json/value.h>

#include <initializer_list>

#include "platform/text.h"

struct JsonText {
  const char* name;
  const Welm::CStringT& text;
};

/// Empty texts are left out.
void SetTexts(Json::Value& json, std::initializer_list<JsonText> texts);

/// As calendars write it: {"dateTime": time, "timeZone": zone}.
Json::Value Moment(const Welm::CStringT& time, const Welm::CStringT& zone);

/// The word for a number, or an empty one.
template <int32_t count>
const char* WordAt(const char* const (&words)[count], int32_t number) {
  return number >= 0 && number < count ? words[number] : "";
}
