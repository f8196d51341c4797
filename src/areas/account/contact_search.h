#pragma once

#include "account/contact_search.h"
#include "core/hub_core.h"

class ContactSearch : public virtual IContactSearch {
 public:
  explicit ContactSearch(HubCore& hub);

  bool MSGSearchContacts(const Text& email, const Text& key, const Text& contactType,
                         Text& requestId) override {
    return ContactSearch::MSGSearchContactsEx(
        {.email = email, .key = key, .contactType = contactType}, requestId);
  }
  bool MSGSearchContactsEx(const ContactSearchParams_s& params, Text& requestId) override;
  bool GetAdditionalContactGroup(Text& requestId) override;

 private:
  HubCore& m_hub;
};
