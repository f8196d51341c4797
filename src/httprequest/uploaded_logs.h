// Log files that have reached the server.
#pragma once

#include <vector>

#include "platform/text.h"

namespace NV_webservice::httprequest {

/// Notes each of the client's log files in the upload history and gives it a name that says it was
/// sent, so that it isn't sent again. Other files stay as they are.
void MarkUploadedLogs(const std::vector<Welm::CStringT>& paths);

}  // namespace NV_webservice::httprequest
