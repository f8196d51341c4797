// Addresses, cookies and switches of the signed-in user.
#pragma once

#include <cstdint>

#include "platform/text.h"

class IUserApi {
 public:
  using Text = Welm::CStringT;
  virtual ~IUserApi() = default;

  /// `alternate` not 0: the one that stands in for the usual server.
  virtual Text GetUserAPIServerURL(int32_t alternate) = 0;
  virtual Text GetUserAPIServerURL2() = 0;

  /// "name=value; other=value": they join those that servers have set.
  virtual void SetCookies(const Text& cookies) = 0;
  virtual Text GetCookieString() = 0;

  /// Not 0: files that are under way leave room for others. 0: they don't, and the module forgets
  /// the access token of SetUserRecord, and most servers of the last meeting. Logout forgets all.
  virtual void SetUserSessionFlag(int32_t flag) = 0;
};
