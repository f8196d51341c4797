#include "areas/biz/biz_row.h"

using NV_webservice::httprequest::kEmitterRequest;
using NV_webservice::httprequest::WithScheme;

namespace {

Draft Begin(HubCore& core, Draft::HttpMethod method, const Welm::CStringT& server,
            std::string_view path) {
  Draft draft(core.context, method, server, path, kEmitterRequest);
  draft.EndsWithOwner();
  return draft;
}

}  // namespace

Draft ToWebServer(HubCore& core, Draft::HttpMethod method, std::string_view path,
                  int32_t serviceKind) {
  return Begin(core, method, core.context.GetWebServerURL(serviceKind), path);
}

Draft ToOwnDomain(HubCore& core, Draft::HttpMethod method, const Welm::CStringT& domain,
                  std::string_view path) {
  const bool isOwn = core.context.MayKnowUser(WithScheme(domain));
  Draft draft = Begin(core, method, domain, path);
  draft.RefuseIf(!isOwn);
  return draft;
}

Draft ToAnyDomain(HubCore& core, Draft::HttpMethod method, const Welm::CStringT& domain,
                  std::string_view path) {
  Draft draft = Begin(core, method, domain, path);
  draft.RefuseIf(!WithScheme(domain).starts_with("https://")).Common({.identity = false});
  return draft;
}

Draft ToAnyURL(HubCore& core, Draft::HttpMethod method, const Welm::CStringT& url) {
  Draft draft = Begin(core, method, url, {});
  draft.Common({.identity = false});
  return draft;
}

void SetUnreadable(BizRow::Record& record) {
  constexpr int32_t kUnreadable = 6;
  record.m_success = 0;
  record.m_resultCode = kUnreadable;
}
