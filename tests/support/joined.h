// Values as a line of text, for comparing what a sink has heard.
#pragma once

#include <locale>
#include <sstream>
#include <string>
#include <utility>

/// Whatever a stream prints, written the same in every locale.
template <class... Values>
std::string Joined([[maybe_unused]] const char* separator, const Values&... values) {
  std::ostringstream text;
  text.imbue(std::locale::classic());
  text << std::boolalpha;
  [[maybe_unused]] const char* next = "";
  ((text << std::exchange(next, separator) << values), ...);
  return text.str();
}
