#include "biz/plugins.h"

#include <response.pb.h>

#include "areas/biz/biz_row.h"

using com::norvane::webapp::proto::Response;
using namespace NV_webservice::httprequest;

namespace {

RequestPtr AskReleaseNotes(HubCore& core, const qCheckNewReleaseNoteAvailableRequestEntity& r) {
  return ToOwnDomain(core, kGet, r.m_domain, "releasenotes/availability").VersionHeader().Finish();
}
void ReadReleaseNotes(qCheckNewReleaseNoteAvailableRequestEntity& r, const Response& reply) {
  const auto& notes = reply.releasenotesproto();
  if (notes.has_newreleasenoteavailable()) r.m_hasNewReleaseNote = notes.newreleasenoteavailable();
}

RequestPtr AskReport(HubCore& core, const qReportVdiPluginInfoRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, "vdiplugininfo")
      .Param("quro_uid", r.m_uid)
      .Param("account_id", r.m_accountId)
      .Param("plugin_os", r.m_pluginOs)
      .Param("plugin_platform", r.m_pluginPlatform)
      .Param("plugin_version", r.m_pluginVersion)
      .Param("offload", r.m_offload)
      .Param("host_ip", r.m_hostIp)
      .Param("plugin_ip", r.m_pluginIp)
      .Finish();
}

template <class Record>
Draft ToVersions(HubCore& core, const Record& r) {
  Draft draft = ToOwnDomain(core, kGet, r.m_domain, "product/version");
  draft.Query("productName", Escaped(r.m_productName))
      .Query("cv", Escaped(r.m_clientVersion))
      .Query("platform", Escaped(r.m_platform))
      .Query("os", Escaped(r.m_os))
      .Query("pluginOS", Escaped(r.m_pluginOs));
  return draft;
}
RequestPtr AskBrowserPlugin(HubCore& core, const qSelectChromePluginVersionRequestEntity& r) {
  return ToVersions(core, r).Finish();
}
RequestPtr AskWebPlugin(HubCore& core, const qWebConfigPluginInfoRequestEntity& r) {
  return ToVersions(core, r).Query("pv", Escaped(r.m_pluginVersion)).Finish();
}
template <class Record>
void ReadVersion(Record& r, const Response& reply) {
  if (reply.has_result()) r.m_serverResult = reply.result();
  if (reply.has_autoupdate()) r.m_autoUpdate = reply.autoupdate();
}

constexpr BizRow kRows[] = {
    Row<AskReleaseNotes, ReadReleaseNotes>(BizOperation::CheckNewReleaseNoteAvailable),
    Row<AskReport>(BizOperation::ReportVdiPluginInfo),
    Row<AskBrowserPlugin, ReadVersion<qSelectChromePluginVersionRequestEntity>>(
        BizOperation::SelectChromePluginVersion),
    Row<AskWebPlugin, ReadVersion<qWebConfigPluginInfoRequestEntity>>(
        BizOperation::WebConfigPluginInfo),
};

}  // namespace

const std::span<const BizRow> g_pluginCalls = kRows;
