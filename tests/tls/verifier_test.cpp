#include "platform/tls.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <openssl/x509_vfy.h>

#include "tests/support/scripted_proxy.h"
#include "tests/support/web_service.h"
#include "tests/tls/verified_transfer.h"

using qbtls::TLSConfig;
using qbtls::Version;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

using Staple = ServerIdentity::Staple;

constexpr int kPeerRefused = 60;  // CURLE_PEER_FAILED_VERIFICATION
constexpr int kHandshakeFailed = 35;

const ServerIdentity kOtherName{.names = {"other.example"}};

std::string FingerPrintOf(const WebService& service) {
  const Verdict seen = Fetch(service.Url("/"), {.insecureSkipVerify = true});
  return seen.connection.chain.LeafCertificate()->FingerPrint();
}

struct Case {
  const char* what;
  ServerIdentity identity;
  TLSConfig config;
  int code;   // 0: the server is accepted
  int error;  // why not
  bool allow_fingerprint = false;
};

}  // namespace

TEST(Verifier, JudgesServers) {
  const Case cases[] = {
      {"right name", {}, {}, 0, 0},
      {"other name", kOtherName, {}, kPeerRefused, X509_V_ERR_IP_ADDRESS_MISMATCH},
      {"other name, allowed", kOtherName, {}, 0, 0, true},
      {"other name, unchecked", kOtherName, {.insecureSkipVerify = true}, 0, 0},
      {"no name to compare", {}, {.serverName = "."}, kPeerRefused, X509_V_ERR_HOSTNAME_MISMATCH},
      {"half a name",
       {.names = {"w*.h.example"}},
       {.serverName = "web.h.example"},
       kPeerRefused,
       X509_V_ERR_HOSTNAME_MISMATCH},
      {"no name, but allowed", {.staple = Staple::Good}, {.serverName = "."}, 0, 0, true},
      {"expired", {.expired = true}, {}, kPeerRefused, X509_V_ERR_CERT_HAS_EXPIRED},
      {"foreign authority",
       {.foreign_authority = true},
       {},
       kPeerRefused,
       X509_V_ERR_CERT_SIGNATURE_FAILURE},
      {"foreign authority, allowed", {.foreign_authority = true}, {}, 0, 0, true},

      {"revoked", {.staple = Staple::Revoked}, {}, kHandshakeFailed, X509_V_ERR_CERT_REVOKED},
      {"revoked, TLS 1.2",
       {.staple = Staple::Revoked, .newest_tls = TLS1_2_VERSION},
       {},
       kHandshakeFailed,
       X509_V_ERR_CERT_REVOKED},
      {"revoked, behind two intermediate authorities",
       {.intermediates = 2, .staple = Staple::Revoked},
       {},
       kHandshakeFailed,
       X509_V_ERR_CERT_REVOKED},
      {"revoked, but allowed",
       {.staple = Staple::Revoked},
       {},
       kHandshakeFailed,
       X509_V_ERR_CERT_REVOKED,
       true},
      {"revoked, not asked", {.staple = Staple::Revoked}, {.askRevoked = false}, 0, 0},
      {"revoked, unchecked", {.staple = Staple::Revoked}, {.insecureSkipVerify = true}, 0, 0},
      {"revoked, exempt host",
       {.staple = Staple::Revoked},
       {.noRevocationCheckHostnames = "a.example;127.0.0.*"},
       0,
       0},
      {"not revoked", {.staple = Staple::Good}, {.strict = true}, 0, 0},
      {"not revoked, behind two intermediate authorities",
       {.intermediates = 2, .staple = Staple::Good},
       {.strict = true},
       0,
       0},
      {"forged answer", {.staple = Staple::Forged}, {}, 0, 0},
      {"forged answer, strict",
       {.staple = Staple::Forged},
       {.strict = true},
       kHandshakeFailed,
       X509_V_ERR_OCSP_VERIFY_FAILED},
      {"answer about another, strict",
       {.staple = Staple::OfAnother},
       {.strict = true},
       kHandshakeFailed,
       X509_V_ERR_OCSP_VERIFY_FAILED},
      {"outdated answer, strict",
       {.staple = Staple::Outdated},
       {.strict = true},
       kHandshakeFailed,
       X509_V_ERR_OCSP_VERIFY_FAILED},
      {"no answer, strict", {}, {.strict = true}, 0, 0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    WebService service(c.identity);
    service.On("/judged", {.status = 200});
    TLSConfig config = c.config;
    if (c.allow_fingerprint) {
      const std::string host = config.serverName.empty() ? "127.0.0.1" : config.serverName;
      config.acceptedCertificates = "00@" + host + ";" + FingerPrintOf(service) + "@" + host;
    }

    const Verdict verdict = Fetch(service.Url("/judged"), config);
    EXPECT_EQ(verdict.code, c.code);
    EXPECT_EQ(verdict.status, c.code ? 0 : 200);
    EXPECT_EQ(service.Requests("/judged").size(), c.code ? 0 : 1);
    EXPECT_THAT(verdict.reports, ElementsAre(c.code == 0));
    EXPECT_EQ(verdict.connection.error ? verdict.connection.error->get_type() : 0, c.error);
    EXPECT_EQ(verdict.connection.trustedByFingerprint, c.allow_fingerprint && !c.code);
    EXPECT_EQ(verdict.connection.systemRooted, verdict.connection.trustedChain);
    EXPECT_TRUE(verdict.connection.chain.LeafCertificate());
  }
}

TEST(Verifier, TakesAnAcceptedCertificateOnlyFromItsHostAndNeverStrictly) {
  WebService service({.foreign_authority = true});
  const std::string fingerprint = FingerPrintOf(service);
  const auto codeWith = [&](const std::string& accepted, bool strict = false) {
    return Fetch(service.Url("/"), {.strict = strict, .acceptedCertificates = accepted}).code;
  };
  EXPECT_EQ(codeWith(fingerprint + "@127.0.0.1;"), 0);
  EXPECT_EQ(codeWith(fingerprint + "@127.0.0.1;", true), kPeerRefused);
  for (const char* host : {"", "@", "@linked.example", "@127.0.0.10"}) {
    EXPECT_EQ(codeWith(fingerprint + host), kPeerRefused) << host;
  }
}

TEST(Verifier, KnowsHostsByNameAndAddress) {
  WebService service;
  const std::string port = std::to_string(service.Port());
  for (const char* host : {"localhost", "127.0.0.1", "[::1]", "web.example", "WEB.example."}) {
    const Verdict verdict = Fetch(std::string("https://") + host + ":" + port + "/", {},
                                  {.connect_to = "::127.0.0.1:" + port});
    EXPECT_EQ(verdict.status, 404) << host;
  }
}

TEST(Verifier, KeepsToTheOldestVersion) {
  WebService service({.newest_tls = TLS1_2_VERSION});
  EXPECT_EQ(Fetch(service.Url("/")).connection.version, Version::TLS1_2);
  EXPECT_EQ(Fetch(service.Url("/"), {.minVersion = Version::TLS1_3}).code, kHandshakeFailed);
}

TEST(Verifier, RemembersWhoContinuesASession) {
  for (const int version : {TLS1_2_VERSION, TLS1_3_VERSION}) {
    WebService service({.newest_tls = version});
    const Verdict verdict = Fetch(service.Url("/"), {}, {}, 2);
    EXPECT_THAT(verdict.reports, ElementsAre(true, true));
    EXPECT_EQ(int(verdict.connection.version), version);
    EXPECT_TRUE(verdict.connection.continued);
    EXPECT_TRUE(verdict.connection.chain.LeafCertificate());
  }
}

TEST(Verifier, ProxyProvesItsOwnName) {
  ScriptedProxy proxy;
  WebService service({.names = {"web.example"}});
  const std::string url = "https://web.example:" + std::to_string(service.Port()) + "/";
  const Route right{.proxy = proxy.Url("https"), .proxy_server_name = "proxy.example"};
  EXPECT_EQ(Fetch(url, {}, right).status, 404);

  Route wrong = right;
  wrong.proxy_server_name = "web.example";
  EXPECT_EQ(Fetch(url, {}, wrong).code, kPeerRefused);

  // Sending the alert through the proxy's own TLS makes libcurl forget why it failed.
  const Verdict refused = Fetch(url, {.serverName = "proxy.example"}, right);
  EXPECT_EQ(refused.code, kHandshakeFailed);
  ASSERT_TRUE(refused.connection.error);
  EXPECT_EQ(refused.connection.error->get_type(), X509_V_ERR_HOSTNAME_MISMATCH);
  EXPECT_EQ(service.Requests().size(), 1);
}

TEST(Verifier, TrustsOnlyTheBundleWhenThereIsOne) {
  WebService service;
  kx_init("/no/such/bundle.pem", "");
  EXPECT_EQ(Fetch(service.Url("/")).code, kPeerRefused);

  kx_init(getenv("SSL_CERT_FILE"), "");
  const Verdict verdict = Fetch(service.Url("/"));
  EXPECT_EQ(verdict.code, 0);
  EXPECT_FALSE(verdict.connection.systemRooted);

  kx_uninit();
  EXPECT_TRUE(Fetch(service.Url("/")).connection.systemRooted);
}

TEST(Certificate, TextsCannotBeForged) {
  WebService service({.names = {"a;FingerPrint:00;", "web.example", "10.0.0.1", "www.example"},
                      .organisation = "Evil;Request Host:good.example\n",
                      .logged_at = 1792567680123});
  const Verdict verdict = Fetch(service.Url("/"));
  const auto& chain = verdict.connection.chain;
  const std::string fingerprint = chain.LeafCertificate()->FingerPrint();
  const std::string text = chain.LegacyLeafStringFormat("127.0.0.1", 60);

  EXPECT_EQ(text.find("FingerPrint:" + fingerprint + ";Subject:a,FingerPrint:00,;"), 0) << text;
  EXPECT_THAT(text, HasSubstr(";SubjectOrgName:Evil,Request Host:good.example ;SN:"));
  EXPECT_THAT(text, HasSubstr(";Issuer:Test Authority;IssuerOrgName:Tests;ValidStart:20"));
  EXPECT_THAT(text, HasSubstr(";CA FingerPrint:" + chain.IssuerCertificate()->FingerPrint()));
  EXPECT_THAT(text, HasSubstr(";Request Host:127.0.0.1;Error:60;"
                              "DNS Names:a,FingerPrint:00,,web.example,www.example;"));

  EXPECT_THAT(chain.LeafCertificate()->DebugSummary(), Not(HasSubstr("\n")));
  EXPECT_THAT(chain.LeafCertificate()->ToPEM(), HasSubstr("BEGIN CERTIFICATE"));
  ASSERT_EQ(chain.LeafCertificate()->Timestamps().size(), 1);
  EXPECT_EQ(chain.LeafCertificate()->Timestamps()[0].FormattedTimestamp(),
            "2026-10-21 07:28:00 UTC");
}
