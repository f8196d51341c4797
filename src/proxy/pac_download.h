// Fetches a PAC script, directly and in at most two seconds.
#pragma once

#include <stop_token>
#include <string>

#include "platform/text.h"

namespace QuroProxy {

/// `stop` ends it early. False: there is no script, or it didn't come whole.
bool FetchPacScript(const Welm::CStringT& url, std::stop_token stop, std::string& source);

}  // namespace QuroProxy
