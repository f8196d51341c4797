#include "httprequest/user_agent.h"

#include "platform/machine.h"
#include "platform/settings.h"

namespace NV_webservice::httprequest {
namespace {

constexpr int kUserAgentPolicy = 45;

Welm::CStringT SystemText() {
  Welm::CStringT version;
  bool is64Bit = false;
  if (!Welm::GetOSVersion(version, is64Bit)) return "";
  return " " + version + (is64Bit ? " x64" : " x86");
}

}  // namespace

Welm::CStringT GetHttpUserAgent() {
  static const Welm::CStringT kSystem = SystemText();
  const Welm::CStringT addition = Welm::QueryStringPolicyValueFromMemory(kUserAgentPolicy);
  static const Welm::CStringT kUsual = "Mozilla/5.0 (QURO.Mac" + kSystem + ")";
  if (addition.empty()) return kUsual;
  return "Mozilla/5.0 (QURO.Mac" + kSystem + " " + addition + ")";
}

}  // namespace NV_webservice::httprequest
