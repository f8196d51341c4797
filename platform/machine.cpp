#include "platform/machine.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <sys/utsname.h>

#include "platform/files.h"
#include "platform/host.h"

namespace Welm {
namespace {

constexpr char kFingerprintLabel[] = "webservice machine fingerprint";

/// The value of NAME in a file of lines NAME=value or NAME="value".
CStringT ValueFromFile(const char* path, const std::string& name) {
  std::string text;
  if (!ReadFile(path, text)) return {};
  text.insert(0, 1, '\n');
  const size_t at = text.find("\n" + name + "=");
  if (at == text.npos) return {};
  const size_t from = at + name.size() + 2;
  std::string value = text.substr(from, text.find('\n', from) - from);
  if (value.size() >= 2 && value.front() == '"') value = value.substr(1, value.size() - 2);
  return value;
}

}  // namespace

bool GetHardwareFingerprint(CStringT& fingerprint) {
  std::string machineId;
  if (!ReadFile(Host().machineIdFile, machineId)) return false;
  CStringT trimmed(machineId);
  trimmed.TrimRight();
  if (trimmed.empty()) return false;

  uint8_t digest[EVP_MAX_MD_SIZE];
  unsigned length = 0;
  if (!HMAC(EVP_sha256(), trimmed.data(), int(trimmed.size()),
            reinterpret_cast<const uint8_t*>(kFingerprintLabel), sizeof kFingerprintLabel - 1,
            digest, &length)) {
    return false;
  }
  fingerprint.clear();
  for (unsigned i = 0; i < length; ++i) {
    fingerprint += "0123456789abcdef"[digest[i] >> 4];
    fingerprint += "0123456789abcdef"[digest[i] & 15];
  }
  return true;
}

bool GetOSVersion(CStringT& version, bool& is64Bit) {
  utsname names;
  if (uname(&names) != 0) return false;
  version = ValueFromFile("/etc/os-release", "VERSION_ID");
  if (version.empty()) version = names.release;
  is64Bit = std::string_view(names.machine).find("64") != std::string_view::npos;
  return true;
}

bool GetDeviceHardware(CStringT& model) {
  if (!ReadFile("/sys/class/dmi/id/product_name", model)) return false;
  model.TrimRight();
  return !model.empty();
}

CStringT GetPackageArchitecture() {
#if defined(__aarch64__)
  return "arm64";
#elif defined(__x86_64__)
  return "x86_64";
#else
  return "i386";
#endif
}

CStringT GetCurrentVersion() {
  return Host().clientVersion;
}
CStringT GetDisplayVersion() {
  return Host().displayVersion;
}
CStringT GetWebViewVersion() {
  return Host().webViewVersion;
}

}  // namespace Welm
