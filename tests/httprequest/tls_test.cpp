// Which servers a request trusts, and which connections it shares with others.
#include <curl/curl.h>
#include <gmock/gmock.h>

#include "httprequest/curl_request.h"
#include "httprequest/url_parts.h"
#include "platform/deployment.h"
#include "tests/httprequest/engine.h"
#include "tests/support/scripted_proxy.h"
#include "tests/support/temp_folder.h"
#include "tests/support/web_service.h"

namespace {

using testing::ElementsAre;
using testing::StartsWith;

constexpr int kNotFound = 404;  // what an accepted server answers
constexpr int kCertificateRefused = 60, kRevoked = 91;

struct Tls : testing::Test {
  /// libcurl's code, or the status when there is none.
  static int ResultOf(const CHttpRequest& request) {
    return request.GetCurlCode() ? request.GetCurlCode() : request.GetHttpStatus();
  }

  int Get(const std::string& url) {
    CHttpRequest request(7, url, kGet);
    request.SetFollowLocation(1);
    EXPECT_TRUE(engine.Run(request));
    certInfo = request.GetCertInfo();
    return ResultOf(request);
  }

  Engine engine;
  Welm::CStringT certInfo;
};

TEST_F(Tls, ARefusedServerGetsNoRequestAndIsDescribed) {
  WebService foreign({.foreign_authority = true});
  EXPECT_EQ(Get(foreign.Url("/")), kCertificateRefused);
  EXPECT_TRUE(foreign.Requests().empty());

  std::vector<std::string> keys;
  Welm::CStringT item;
  for (int next = 0; (next = certInfo.Tokenize(';', next, item));) {
    keys.push_back(item.substr(0, item.find(':')));
  }
  EXPECT_THAT(keys, testing::IsSupersetOf({"FingerPrint", "Issuer", "DNS Names", "Request Host"}));
  EXPECT_NE(certInfo.find("Request Host:127.0.0.1;Error:60;"), certInfo.npos);

  // The user may accept that one certificate.
  const size_t start = certInfo.find(':') + 1;
  engine.tls._legacyFingerprintWhitelist =
      certInfo.substr(start, certInfo.find(';') - start) + "@127.0.0.1";
  EXPECT_EQ(Get(foreign.Url("/")), kNotFound);
  engine.tls._legacyFingerprintWhitelist = "";
  EXPECT_EQ(Get(foreign.Url("/")), kCertificateRefused) << "and may change his mind";
}

TEST_F(Tls, ARevokedCertificateIsToldFromAWrongOne) {
  WebService revoked({.staple = ServerIdentity::Staple::Revoked});
  // Only the product's own servers are asked for their state, and downloads never strictly.
  engine.tls.ocsp = 1;
  CHttpRequest request(7, revoked.Url("/"), kGet);
  request.ConfigureTLS({});
  EXPECT_FALSE(request.PerformSync());
  EXPECT_EQ(ResultOf(request), kRevoked);
  EXPECT_TRUE(request.GetCertInfo().starts_with("FingerPrint:"));
  EXPECT_GE(request.GetCertInfo().Find(";Error:91;"), 0);
}

TEST_F(Tls, AnUnclearStateCountsWithOwnServersAndNotForDownloads) {
  const TempFolder folder;
  WebService unclear({.staple = ServerIdentity::Staple::Forged});
  Welm::SetDeploymentForTesting(R"({"domains": {"service": ["web.example"]}})");
  engine.tls.strict = 1;
  const std::string port = std::to_string(unclear.Port());
  const std::string url = "https://web.example:" + port + "/";
  CHttpRequest download(7, url, folder / "a", 0), request(7, url, kGet);
  for (CHttpRequest* each : {&download, &request}) {
    each->AddResolveEntry("web.example:" + port + ":127.0.0.1");
    ASSERT_TRUE(engine.Run(*each));
  }
  EXPECT_EQ(ResultOf(download), kNotFound);
  EXPECT_EQ(ResultOf(request), kRevoked) << "also when there is a connection";
  EXPECT_EQ(Get(unclear.Url("/")), kNotFound) << "somebody else's, as far as we know";
  Welm::SetDeploymentForTesting("{}");
}

TEST_F(Tls, ACheckedRequestSharesNoUncheckedConnection) {
  WebService foreign({.foreign_authority = true});
  engine.tls.verify = 0;
  EXPECT_EQ(Get(foreign.Url("/")), kNotFound);
  EXPECT_EQ(Get(foreign.Url("/")), kNotFound);
  EXPECT_EQ(foreign.Requests().at(1).connection, foreign.Requests().at(0).connection);

  engine.tls.verify = 1;
  EXPECT_EQ(Get(foreign.Url("/")), kCertificateRefused);
  EXPECT_EQ(foreign.Requests().size(), 2u);
}

TEST_F(Tls, EachServerOfARedirectProvesItsOwnName) {
  WebService second({.names = {"localhost"}}), wrong({.names = {"127.0.0.1"}});
  WebService first({.names = {"127.0.0.1"}});
  const auto at = [](const WebService& web) {
    return "Location: https://localhost:" + std::to_string(web.Port()) + "/there";
  };
  first.On("/right", {.status = 302, .headers = {at(second)}});
  first.On("/wrong", {.status = 302, .headers = {at(wrong)}});
  EXPECT_EQ(Get(first.Url("/right")), kNotFound);
  EXPECT_EQ(Get(first.Url("/wrong")), kCertificateRefused);
  EXPECT_NE(certInfo.find("Request Host:localhost;"), certInfo.npos);
}

TEST_F(Tls, AServersNameMayHoldAnyLetters) {
  WebService web({.names = {"xn--bcher-kva.example"}});
  const std::string port = std::to_string(web.Port());
  CHttpRequest request(7, "https://b\u00FCcher.example:" + port + "/", kGet);
  EXPECT_EQ(CertifiedHost(request.GetURL()), "xn--bcher-kva.example");
  request.AddResolveEntry("xn--bcher-kva.example:" + port + ":127.0.0.1");
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(ResultOf(request), kNotFound);
}

TEST_F(Tls, ADuplicateOfTheHandleChecksAsWell) {
  WebService foreign({.foreign_authority = true});
  CHttpRequest request(7, foreign.Url("/"), kGet);
  ASSERT_EQ(request.Transfer().AddProxyInfo(), ProxyChoice::kGo);
  CURL* copy = curl_easy_duphandle(request.Transfer().Handle());
  EXPECT_EQ(curl_easy_perform(copy), CURLE_PEER_FAILED_VERIFICATION);
  curl_easy_cleanup(copy);
  EXPECT_TRUE(foreign.Requests().empty());
}

TEST_F(Tls, AnHttpsProxyProvesItsOwnName) {
  WebService web({.names = {"127.0.0.1"}});
  for (const std::string scheme : {"", "https://"}) {
    for (const bool right : {true, false}) {
      ScriptedProxy proxy({}, {.names = {right ? "localhost" : "127.0.0.1"}});
      CHttpRequest request(7, web.Url("/"), kGet);
      request.SetProxy(scheme + "localhost:" + std::to_string(proxy.Port()));
      EXPECT_TRUE(engine.Run(request));
      EXPECT_EQ(ResultOf(request), right ? kNotFound : kCertificateRefused) << scheme;
    }
  }
  EXPECT_EQ(web.Requests().size(), 2u);
}

TEST_F(Tls, TheVersionAndARefusalAreOnRecord) {
  WebService old({.newest_tls = TLS1_2_VERSION});
  CHttpRequest request(7, old.Url("/"), kGet);
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(request.GetTLSVersion(), 2);

  WebService expired({.expired = true});
  CHttpRequest refused(7, expired.Url("/"), kGet);
  ConnectionPolicy policy;
  policy.diagnostics = 1;
  refused.SetConnectionPolicy(policy);
  ASSERT_TRUE(engine.Run(refused));
  const Json::Value& record = *refused.GetDiagnostics();
  EXPECT_EQ(record["tls_error_msg"].asString(), "certificate has expired");
  EXPECT_THAT(record["cert_pem"].asString(), StartsWith("-----BEGIN CERTIFICATE-----"));
  EXPECT_FALSE(record["is_trusted_chain"].asBool());
  EXPECT_EQ(record["cert_info"]["Request Host"].asString(), "127.0.0.1");
}

}  // namespace
