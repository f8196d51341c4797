#include "requests/log_files.h"

#include <algorithm>

#include "platform/deployment.h"

Draft ToLogFiles(CNVWebServiceContext& context, const Welm::CStringT& server, std::string_view kind,
                 int32_t type) {
  constexpr std::string_view kKnown[] = {"memlog", "pbxclientlog", "crashdump", "performancelog"};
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
