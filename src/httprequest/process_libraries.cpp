#include "httprequest/process_libraries.h"

#include <curl/curl.h>
#include <dlfcn.h>

#include "platform/files.h"
#include "platform/host.h"
#include "platform/tls.h"

namespace {

constexpr char kCiphers[] =
    "ECDHE-RSA-AES256-GCM-SHA384:DHE-RSA-AES256-GCM-SHA384:ECDHE-RSA-CHACHA20-POLY1305:"
    "DHE-RSA-CHACHA20-POLY1305:ECDHE-RSA-AES128-GCM-SHA256:DHE-RSA-AES128-GCM-SHA256:"
    "ECDHE-RSA-AES256-SHA384:DHE-RSA-AES256-SHA256:ECDHE-RSA-AES128-SHA256:"
    "DHE-RSA-AES128-SHA256";

/// Its threads may still look a name up when the host has unloaded the module.
void KeepLibcurlLoaded() {
  Dl_info library;
  if (dladdr(reinterpret_cast<void*>(&curl_global_init), &library)) {
    dlopen(library.dli_fname, RTLD_NOW | RTLD_NODELETE);
  }
}

}  // namespace

ProcessLibraries::ProcessLibraries() {
  // In the security mode only the client's own bundle vouches for servers.
  const Welm::CStringT bundle = Welm::CFileName::GetQuroResourcePath() + "/qcacert.pem";
  kx_init(Welm::BAASecurity_IsEnabled() ? bundle.c_str() : nullptr, kCiphers);
  KeepLibcurlLoaded();
  curl_global_init(CURL_GLOBAL_ALL);
}

ProcessLibraries::~ProcessLibraries() {
  kx_uninit();
  curl_global_cleanup();
}
