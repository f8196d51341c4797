#include "biz/security_checks.h"

#include <response.pb.h>

#include <algorithm>

#include "areas/biz/biz_row.h"
#include "core/constants.h"
#include "httprequest/own_domains.h"
#include "httprequest/url_parts.h"
#include "model/options.h"
#include "platform/json.h"

using com::norvane::webapp::proto::Response;
using namespace NV_webservice::httprequest;

namespace {

/// What the client can open. Servers answer with a command for these.
constexpr std::string_view kLaunchPaths[] = {
    "launch/qappsoverview", "launch/qappsnavigate", "launch/csl", "launch/cinvite",  "launch/clips",
    "launch/pmcjc",         "launch/chat",          "escrow/pbx", "escrow/quromail", "launch/rc"};

/// A stranger's domain isn't asked; the web server is.
Draft ToSecurity(HubCore& core, const Welm::CStringT& domain, const char* path) {
  const bool isOwn = !domain.empty() && core.context.MayKnowUser(WithHttps(domain));
  return isOwn ? ToOwnDomain(core, kPost, domain, path) : ToWebServer(core, kPost, path);
}
template <class Record>
void ReadError(Record& r, const Response& reply) {
  const auto& error = reply.readableerrorresp();
  if (error.has_desc()) r.m_errorDesc = error.desc();
  if (error.has_title()) r.m_errorTitle = error.title();
}

RequestPtr AskCommand(HubCore& core, const qConfSecurityRequestEntity& r) {
  return ToSecurity(core, r.m_domain, "conf/security")
      .Param("wd", r.m_wd)
      .Param("cmd", r.m_cmd)
      .Param("qm_j_stype", r.m_jStype)
      .Param("qm_j_token", r.m_jToken)
      .Version()
      .HeaderIfSet("QM-UNIFIED-TRACKING-ID", r.m_unifiedTrackingId)
      .Finish();
}
void ReadCommand(qConfSecurityRequestEntity& r, const Response& reply) {
  for (const auto& option : reply.keyvaloptions54()) {
    if (option.has_key() && option.has_val()) r.m_options[option.key()] = option.val();
  }
  Take(reply.keyvaloptions54(),
       {{"computerName", r.m_computerName}, {"folderPath", r.m_folderPath}});
  ReadError(r, reply);
}

RequestPtr AskLaunchPath(HubCore& core, const qConfSecurityUpdateCheckRequestEntity& r) {
  const bool isKnown =
      std::ranges::find(kLaunchPaths, std::string_view(r.m_dpPath)) != std::end(kLaunchPaths);
  return ToSecurity(core, r.m_domain, "conf/qus/sec")
      .HeaderIfSet("QM-SSID", r.m_ssid)
      .Header("APP-CAP", "0")
      .Param("dpPath", r.m_dpPath)
      .Param("wd", r.m_wd)
      .Param("cmdver", int(isKnown))
      .Version()
      .Finish();
}
void ReadLaunchPath(qConfSecurityUpdateCheckRequestEntity& r, const Response& reply) {
  const std::pair<std::string_view, Welm::CStringT*> known[] = {
      {"cmd", &r.m_cmd},
      {"namespace", &r.m_namespace},
      {"minimum_version", &r.m_minimumVersion},
      {"update_desc", &r.m_updateDesc},
      {"update_url", &r.m_updateUrl}};
  r.m_replyFlag = reply.int32value8() != 0;
  for (const auto& option : reply.keyvaloptions54()) {
    if (!option.has_key() || !option.has_val()) continue;
    const auto* const found = std::ranges::find(
        known, option.key(), &std::pair<std::string_view, Welm::CStringT*>::first);
    (found == std::end(known) ? r.m_extraOptions[option.key()] : *found->second) = option.val();
  }
  ReadError(r, reply);
}

/// As the caller gives it, and with nothing about the user.
RequestPtr AskRawURL(HubCore& core, const qRawUrlCheckRequestEntity& r) {
  Draft draft = ToAnyURL(core, kGet, r.m_rawUrl);
  if (!r.m_address.empty()) {
    Welm::CStringT scheme, host, path, query;
    SplitURL(r.m_rawUrl, scheme, host, path, query);
    draft.Resolve(host + ":80:" + r.m_address);
  }
  return draft.Finish();
}
void ReadRawURL(qRawUrlCheckRequestEntity& r, const std::string& body) {
  r.m_body = body;
}

RequestPtr AskRestriction(HubCore& core, const qCheckIPRestrictedRequestEntity&) {
  Draft draft(core.context, kGet, core.user.urls.webDomain, "tools/restrictedIpCheck",
              kEmitterRequest);
  return draft.EndsWithOwner().Finish();
}
void ReadRestriction(qCheckIPRestrictedRequestEntity& r, const Json::Value& reply) {
  r.m_resultCode = 0;
  Welm::Take(reply, {{"restricted", r.m_restricted}, {"message", r.m_message}});
}

RequestPtr AskVanityURL(HubCore& core, const qGetVanityUrlRequestEntity& r) {
  Welm::CStringT server = core.context.GetWebServerURL();
  if (IsGovDomainURL(server)) server = g_GovernmentWebHost;
  Draft draft(core.context, kPost, server, "qssourl", kEmitterRequest);
  return draft.EndsWithOwner().Param("email", r.m_email).NoCommonHeaders().Finish();
}
void ReadVanityURL(qGetVanityUrlRequestEntity& r, const Response& reply) {
  if (reply.has_ssovanityurl()) r.m_vanityUrl = reply.ssovanityurl();
}

RequestPtr AskWorkflow(HubCore& core, const qGetWorkflowInfoRequestEntity& r) {
  return ToOwnDomain(core, kGet, r.m_domain, "api/1.0/cluster/workflow/overview")
      .Segment(Escaped(r.m_pathSegment))
      .HeaderIfSet("x-qm-workflow-id", r.m_workflowId)
      .Finish();
}
void ReadWorkflow(qGetWorkflowInfoRequestEntity& r, const Json::Value& reply) {
  Welm::Take(
      reply,
      {{"status", r.m_status}, {"errorCode", r.m_errorCode}, {"errorMessage", r.m_errorMessage}});
  Welm::Take(reply["result"], {{"displayName", r.m_displayName},
                               {"description", r.m_description},
                               {"workflowUrl", r.m_workflowUrl},
                               {"creatorName", r.m_creatorName},
                               {"creatorJid", r.m_creatorJid},
                               {"icon", r.m_icon}});
}

constexpr BizRow kRows[] = {
    Row<AskCommand, ReadCommand>(BizOperation::ConfSecurity, kNoSessionCheck),
    Row<AskLaunchPath, ReadLaunchPath>(BizOperation::ConfSecurityUpdateCheck, kNoSessionCheck),
    Row<AskRawURL, ReadRawURL>(BizOperation::RawUrlCheck, kNoSessionCheck),
    Row<AskRestriction, ReadRestriction>(BizOperation::CheckIPRestricted,
                                         kNoSessionCheck | kNeedsBody),
    Row<AskVanityURL, ReadVanityURL>(BizOperation::GetVanityUrl,
                                     kRaces | kNoSessionCheck | kOwnResult),
    Row<AskWorkflow, ReadWorkflow>(BizOperation::GetWorkflowInfo),
};

}  // namespace

const std::span<const BizRow> g_securityCalls = kRows;
