// Preloaded, it makes any program a host that has set the locale of its user, as many do.
#include <locale>

[[gnu::constructor]] static void SetLocale() {
  std::locale::global(std::locale(""));
}
