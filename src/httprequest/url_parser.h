// URLs taken apart and composed with libcurl's own rules, so that the module reads a URL exactly as
// the transfer does.
#pragma once

#include <curl/urlapi.h>

#include <memory>

#include "include/url_parser.h"

namespace NV_webservice::httprequest {

class UrlParser final : public IUrlParser {
 public:
  UrlParser() : m_url(curl_url()) {}

  void* query_interface(uint64_t id) override;
  int32_t add_ref() override { return ++m_references; }
  int32_t release() override;
  int32_t get_ref() override { return m_references; }
  void delete_this() override { delete this; }

  int32_t SetURL(const Welm::CStringT& url) override { return SetURLWithFlags(url, 0); }
  int32_t SetURLWithFlags(const Welm::CStringT& url, uint32_t flags) override;
  int32_t SetURLParts(const UrlParts& parts) override;
  void Reset() override;

  Welm::CStringT GetURL() override { return Get(CURLUPART_URL); }
  Welm::CStringT GetScheme() override { return Get(CURLUPART_SCHEME); }
  Welm::CStringT GetUser() override { return Get(CURLUPART_USER); }
  Welm::CStringT GetPassword() override { return Get(CURLUPART_PASSWORD); }
  Welm::CStringT GetOptions() override { return Get(CURLUPART_OPTIONS); }
  Welm::CStringT GetHost() override { return Get(CURLUPART_HOST); }
  Welm::CStringT GetPort() override { return Get(CURLUPART_PORT); }
  Welm::CStringT GetPath() override { return Get(CURLUPART_PATH); }
  Welm::CStringT GetQuery() override { return Get(CURLUPART_QUERY); }
  void GetQueryParams(QueryParams& params) override;
  void GetDecodedQueryParams(QueryParams& params, bool plusAsSpace) override;
  Welm::CStringT GetFragment() override { return Get(CURLUPART_FRAGMENT); }
  Welm::CStringT GetZoneID() override { return Get(CURLUPART_ZONEID); }

  void AddQueryParam(const Welm::CStringT& key, const Welm::CStringT& value, bool escape) override;

 private:
  struct Cleanup {
    void operator()(CURLU* url) const { curl_url_cleanup(url); }
  };
  Welm::CStringT Get(CURLUPart part) const;

  std::unique_ptr<CURLU, Cleanup> m_url;
  int32_t m_references = 0;
};

/// Cuts a text at a delimiter: begin with `start` 0 and pass the result back until it is 0.
size_t Tokenize(const Welm::CStringT& text, size_t start, std::string_view delimiter,
                Welm::CStringT& piece);

}  // namespace NV_webservice::httprequest
