#include "httprequest/process_libraries.h"

#include <curl/curl.h>

#include "platform/files.h"
#include "platform/host.h"
#include "platform/tls.h"

namespace {

constexpr char kCiphers[] =
    "ECDHE-RSA-AES256-GCM-SHA384:DHE-RSA-AES256-GCM-SHA384:ECDHE-RSA-CHACHA20-POLY1305:"
    "DHE-RSA-CHACHA20-POLY1305:ECDHE-RSA-AES128-GCM-SHA256:DHE-RSA-AES128-GCM-SHA256:"
    "ECDHE-RSA-AES256-SHA384:DHE-RSA-AES256-SHA256:ECDHE-RSA-AES128-SHA256:"
    "DHE-RSA-AES128-SHA256";

}  // namespace

ProcessLibraries::ProcessLibraries() {
  // In the security mode only the client's own bundle vouches for servers.
  const Welm::CStringT bundle = Welm::CFileName::GetQuroResourcePath() + "/qcacert.pem";
  kx_init(Welm::BAASecurity_IsEnabled() ? bundle.c_str() : nullptr, kCiphers);
  curl_global_init(CURL_GLOBAL_ALL);
}

ProcessLibraries::~ProcessLibraries() {
  kx_uninit();
  curl_global_cleanup();
}
