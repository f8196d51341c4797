#include "httprequest/own_domains.h"

#include <gtest/gtest.h>

#include "httprequest/url_parts.h"
#include "platform/deployment.h"

using namespace NV_webservice::httprequest;

TEST(SplitURL, GivesThePartsThatAreThere) {
  Welm::CStringT scheme, host, path, query = "old";
  ASSERT_TRUE(SplitURL("odd://h.example:8443/a/b#f", scheme, host, path, query));
  EXPECT_EQ(scheme + " " + host + " " + path + " " + query, "odd h.example a/b old");
  ASSERT_TRUE(SplitURL("https://h.example?u=http://x", scheme, host, path, query));
  EXPECT_EQ(path + "|" + query, "|u=http://x");
  for (const char* url : {"", "h.example/a", "h.example/?u=https://x", "https://"}) {
    EXPECT_FALSE(SplitURL(url, scheme, host, path, query)) << url;
  }
}

TEST(OwnDomains, TakeOnlyTheHostIntoAccount) {
  const struct {
    const char* url;
    bool isIn;
  } kCases[] = {
      {"https://quro.example/x", true},
      {"a.quro.example:8443/x", true},
      {"https://notquro.example/", false},
      {"http://quro.example/", false},
      {"https://quro.example@evil.test/", false},
      {"https://evil.test\\@quro.example/", false},
      {"https://evil.test@quro.example/", false},
      {"https://quro.example/mail/ann@evil.test", true},
      {"https://evil.test/?u=https://quro.example", false},
      {"https://evil.test#.quro.example", false},
      {"https://quro.example.evil.test/", false},
      {"https://a.quro.example.quro.example/", false},
      {"https://QURO.example/", false},
      {"https://a_b.quro.example/", false},
      {"https://b\xC3\xA4r.quro.example/", false},
      {"quro.example?u=https://x", true},
      {"", false},
  };
  for (const auto& c : kCases) EXPECT_EQ(IsURLInDomain(c.url, "quro.example"), c.isIn) << c.url;
  EXPECT_FALSE(IsURLInDomain("https://quro.example", ""));
}

TEST(OwnDomains, AreOfSeveralKinds) {
  Welm::SetDeploymentForTesting(R"({"domains": {
      "production": ["quro.example", "gov.example"], "commercial": ["quro.example"],
      "government": ["gov.example"], "government_development": ["govdev.example"],
      "development": ["dev.example"], "regional": ["cn.example"]}})");
  using Check = bool (*)(const Welm::CStringT&);
  constexpr Check kChecks[] = {IsOwnDomainURL,    IsCommercialDomainURL, IsGovDomainURL,
                               IsGovDevDomainURL, IsDevDomainURL,        IsRegionalDomainURL};
  const std::pair<const char*, const char*> kCases[] = {
      {"https://w.quro.example/", "110000"},
      {"https://gov.example/", "101000"},
      {"https://a.govdev.example/", "100100"},
      {"https://dev.example/", "100010"},
      {"https://cn.example/", "100001"},
      {"https://other.example/", "000000"},
      {"", "000000"},
  };
  for (const auto& [url, expected] : kCases) {
    std::string found;
    for (const Check check : kChecks) found += check(url) ? '1' : '0';
    EXPECT_EQ(found, expected) << url;
  }
  Welm::SetDeploymentForTesting("{}");
}
