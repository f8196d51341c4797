// The server that takes log files.
#pragma once

#include "requests/draft.h"

constexpr char kLogFilesPath[] = "admin/uplog";

/// Its address. Clients that were started for a region may have one of their own.
Welm::CStringT GetRegionalLogFilesURL(CNVWebServiceContext& context);

/// A POST to that server that brings logs of that kind. Servers know "memlog", "pbxclientlog",
/// "crashdump" and "performancelog"; they aren't told of any other.
Draft ToLogFiles(CNVWebServiceContext& context, std::string_view kind, int32_t type);

/// The server passes a crash dump on as a mail.
Draft& AddCrashMail(Draft& draft, const Welm::CStringT& body);
