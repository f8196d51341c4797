// Where a company's users sign in.
#pragma once

#include <cstdint>

#include "platform/text.h"

class IAccountLookup {
 public:
  virtual ~IAccountLookup() = default;
  /// By the address of one of them. Later requests go to the server that knows the account.
  virtual int QuerySSOVanityURL(const Welm::CStringT& email, Welm::CStringT& requestId) = 0;
};

class IAccountLookupSink {
 public:
  virtual ~IAccountLookupSink() = default;
  /// The id is another one than that of the query, unless the account's server wasn't found.
  virtual void OnQuerySSOVanityURL(const Welm::CStringT& /*id*/, int32_t /*code*/,
                                   const Welm::CStringT& /*url*/) {}
};
