// People and groups whom the user may want to chat with.
#pragma once

#include "records/account.h"
#include "records/contacts.h"

struct ContactSearchParams_s {
  Welm::CStringT email;  // one of these three is needed; an address counts more than a key
  Welm::CStringT key;
  Welm::CStringT phoneNumber;
  Welm::CStringT contactType;
  // The server's own flags.
  int32_t jmt = 0;
  int32_t externalFlag = 0;
  Welm::CStringT clientEventId, clientSessionId;  // by which the server follows the search
};

class IContactSearch {
 public:
  using Text = Welm::CStringT;
  virtual ~IContactSearch() = default;

  virtual bool MSGSearchContacts(const Text& email, const Text& key, const Text& contactType,
                                 Text& requestId) = 0;
  virtual bool MSGSearchContactsEx(const ContactSearchParams_s& params, Text& requestId) = 0;
  virtual bool GetAdditionalContactGroup(Text& requestId) = 0;
};

class IContactSearchSink {
 public:
  virtual ~IContactSearchSink() = default;
  virtual void OnMSGSearchContacts(const Welm::CStringT& /*id*/, int32_t /*code*/,
                                   const std::vector<WebContactInfo_s>& /*contacts*/) {}
  virtual void OnGetAdditionalContactGroup(const Welm::CStringT& /*id*/, int32_t /*code*/,
                                           const std::vector<ContactGroupInfo_s>& /*groups*/) {}
};
