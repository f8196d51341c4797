// The phone's servers want a key of their own.
#include <algorithm>

#include "core/context.h"
#include "platform/log.h"
#include "platform/machine.h"

namespace {

const Welm::CStringT kCapabilities = "QP-CAP";

}  // namespace

void CNVWebServiceContext::AddPBXToken(CHttpRequest& request, const Welm::CStringT& headerName) {
  constexpr uint64_t kAlways = 0x2cf;
  if (!MayKnowUser(request.GetURL())) return;
  if (headerName == "Authorization") {
    request.AddBearerAuthorization(user.phoneKey.Reveal());  // which redirects don't take elsewhere
  } else {
    SetHeader(request, headerName, "Bearer " + user.phoneKey.Reveal());
  }
  SetHeader(request, kCapabilities, std::to_string(int64_t(m_phoneCapabilities | kAlways)));
  if (!AddCommonHeaders(request)) {
    Welm::Log(Welm::LogLevel::Error, "[PBXRequestFactory::AddPBXToken] fail to add quro cookie.");
  }
  const Welm::CStringT version = "mac " + Welm::GetCurrentVersion();
  SetHeader(request, "x-qm-client-version", version);
  if (request.GetMethod() != NV_webservice::httprequest::kGet) request.AddParam("cv", version);
}

void CNVWebServiceContext::RefreshAccessKeyHeaders(CHttpRequest& request) {
  const auto& info = request.GetRequestInfo();
  const bool isForPhone = std::ranges::any_of(
      info.headers, [](const auto& header) { return header.name == kCapabilities; });
  if (!isForPhone || user.phoneKey.IsEmpty()) return;  // other servers have other keys
  const Welm::CStringT key = user.phoneKey.Reveal(), value = "Bearer " + key;
  const bool isReplaced = request.AddHeaderEx("pak: " + value, "pak", value, 1);
  if (!isReplaced && !info.bearer.IsEmpty()) request.AddBearerAuthorization(key);
}
