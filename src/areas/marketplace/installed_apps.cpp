#include "areas/marketplace/installed_apps.h"

#include "core/call_back.h"
#include "platform/json.h"
#include "qNet/url_request_client.h"

bool InstalledApps::Request(const Welm::CStringT& argument, bool qccOnly) {
  auto request = std::make_unique<CallBack<ListRequest>>(
      [this](ListRequest& done) { OnInstalledAppsListDone(done); });
  request->m_ownMarketplace = true;
  request->m_installedAppsArg = argument;
  request->m_qccOnly = qccOnly;
  if (!m_core.client || !m_core.client->SendTypedRequest(request.get(), 1)) return false;
  m_requests.push_back(std::move(request));
  return true;
}

void InstalledApps::ForgetUser() {
  for (const auto& request : std::exchange(m_requests, {})) {
    m_core.client->CancelTypedRequest(request->m_requestId, 0);
  }
}

void InstalledApps::OnInstalledAppsListDone(const ListRequest& request) {
  const auto found = std::ranges::find(m_requests, &request, &std::unique_ptr<ListRequest>::get);
  const auto done = std::move(*found);  // lives until the listener has heard
  m_requests.erase(found);
  if (!done->m_replySucceeded || !m_listener) return;

  Json::Value json;
  std::vector<Json::Value> items;
  if (Welm::ParseJson(done->m_replyBody, json)) Welm::Take(json, {{"items", items}});
  std::vector<InstalledAppInfo> apps;
  for (const Json::Value& item : items) {
    InstalledAppInfo app;
    Welm::Take(item,
               {{"id", app.m_appId}, {"displayName", app.m_displayName}, {"icon", app.m_icon}});
    if (!app.m_appId.empty()) apps.push_back(app);
  }
  m_listener->OnInstalledAppsList(done->m_installedAppsArg, apps);
}
