#include "requests/log_files.h"

#include <algorithm>

#include "core/constants.h"
#include "platform/deployment.h"
#include "platform/host.h"

Welm::CStringT GetRegionalLogFilesURL(CNVWebServiceContext& context) {
  const auto& switches = Welm::Host().switches;
  const auto locale = switches.find("locale");
  const bool isRegional = locale != switches.end() && locale->second == "CN";
  return isRegional ? g_RegionalLogFilesHost.Url() : context.GetLogFilesUrl();
}

Draft ToLogFiles(CNVWebServiceContext& context, std::string_view kind, int32_t type) {
  constexpr std::string_view kKnown[] = {"memlog", "pbxclientlog", "crashdump", "performancelog"};
  Welm::CStringT server = GetRegionalLogFilesURL(context);
  if (WithHttps(server) == WithHttps(g_PartnerWebHost)) server = g_LogFilesHost;
  Draft draft = Post(context, server, kLogFilesPath, type);
  draft.VersionQuery();
  if (std::ranges::find(kKnown, kind) != std::end(kKnown)) draft.Query("type", kind);
  return draft;
}

Draft& AddCrashMail(Draft& draft, const Welm::CStringT& body) {
  return draft.ParamsBesideFiles()
      .Param("from", "QuroClient")
      .Param("fromName", "QuroClient")
      .Param("to", Welm::DeploymentText("log_upload", "crash_mailbox"))
      .Param("subject", "Crash Report")
      .Param("body", body);
}
