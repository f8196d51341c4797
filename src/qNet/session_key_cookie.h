// The key with which a server protects its reply. It travels in a cookie, wrapped so that only
// servers of the product can read it.
#pragma once

#include "httprequest/http_request.h"

class SessionKeyCookie {
 public:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;

  /// Adds the cookie "QM-SESS-KEY", and hands the key to the request for reading the reply. A
  /// request that has the cookie keeps it, since it may hold texts that are sealed with its key.
  /// `origin` goes into new keys, beside random bytes. Without a key there is no cookie.
  void AddTo(CHttpRequest& request, const Welm::CStringT& origin);

  /// A key of its own for servers like the one of this URL, and its wrapped form.
  static bool Generate(const Welm::CStringT& url, const Welm::CStringT& origin,
                       Welm::CSensitiveStringT& key, Welm::CStringT& wrapped);

 private:
  /// Servers that share a private key share the session key.
  struct Family {
    Welm::CSensitiveStringT key;
    Welm::CStringT cookie;
    Welm::Time made;
  };
  Family& FamilyOf(const Welm::CStringT& url);

  Family m_families[2];
  Welm::CStringT m_lastServer;  // whose family was looked up last
  bool m_lastIsDevelopment = false;
};
