// Module texts are UTF-8 whatever the host's locale is, but libcurl reads names by the locale.
#pragma once

#include <clocale>

namespace Welm {

/// While it lives, libcurl takes this thread's texts for UTF-8. Nothing of the host and no GLib may
/// run meanwhile: GLib would leave the whole process untranslated.
class Utf8Locale {
 public:
  Utf8Locale() : m_before(uselocale(Get())) {}
  ~Utf8Locale() { uselocale(m_before); }
  Utf8Locale(const Utf8Locale&) = delete;
  Utf8Locale& operator=(const Utf8Locale&) = delete;

 private:
  /// Null where there is none, and then nothing changes.
  static locale_t Get() {
    static const locale_t utf8 = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return utf8;
  }

  const locale_t m_before;
};

}  // namespace Welm
