#include "requests/log_files.h"

#include <algorithm>

Draft ToLogFiles(CNVWebServiceContext& context, const Welm::CStringT& server, std::string_view kind,
                 int32_t type) {
  constexpr std::string_view kKnown[] = {"memlog", "pbxclientlog", "crashdump", "performancelog"};
  Draft draft = Post(context, server, kLogFilesPath, type);
  draft.VersionQuery();
  if (std::ranges::find(kKnown, kind) != std::end(kKnown)) draft.Query("type", kind);
  return draft;
}
