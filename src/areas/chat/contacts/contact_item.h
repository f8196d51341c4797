// Contacts as most replies of the contact service list them.
#pragma once

#include "areas/chat/chat_call.h"
#include "chat/contact_requests.h"

namespace NV_webservice {

/// Appends the contacts of that list. A capped one ends after 1,001.
void ReadUcsContactItems(const Json::Value& json, const char* list,
                         std::vector<UcsContactItem>& items, bool isCapped = false);

}  // namespace NV_webservice
