// The hub's face for questions about URLs.
#pragma once

#include "domain_util.h"
#include "httprequest/own_domains.h"
#include "httprequest/url_parts.h"

class DomainChecks : public virtual INVWebServiceDomainUtilInterface {
 public:
  using Text = Welm::CStringT;

  void* QueryNetDomainUtil(void*, void*) override { return nullptr; }
  bool SplitURL(const Text& url, Text& scheme, Text& host, Text& path, Text& query) override {
    return NV_webservice::httprequest::SplitURL(url, scheme, host, path, query);
  }
  bool IsOwnDomainURL(const Text& url) override {
    return NV_webservice::httprequest::IsOwnDomainURL(url);
  }
  bool CheckInputUrl(const Text& text, const int32_t* number, int32_t kind) override;
  bool IsGovDomainURL(const Text& url) override {
    return NV_webservice::httprequest::IsGovDomainURL(url);
  }
  bool IsGovDevDomainURL(const Text& url) override {
    return NV_webservice::httprequest::IsGovDevDomainURL(url);
  }
  bool IsDevDomainURL(const Text& url) override {
    return NV_webservice::httprequest::IsDevDomainURL(url);
  }
  bool IsRegionalDomainURL(const Text& url) override {
    return NV_webservice::httprequest::IsRegionalDomainURL(url);
  }
  bool IsCommercialDomainURL(const Text& url) override {
    return NV_webservice::httprequest::IsCommercialDomainURL(url);
  }
  bool IsURLInDomain(const Text& url, const Text& domain) override {
    return NV_webservice::httprequest::IsURLInDomain(url, domain);
  }
  bool CreateUrlParser(IUrlParser** parser) override;
};
