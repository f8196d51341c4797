// Transfers with servers and proxies as they are out there, and with some that nobody should trust.
#include <gtest/gtest.h>

#include <fstream>
#include <random>

#include "crypto/core/gzip.h"
#include "platform/deployment.h"
#include "tests/commuter/transfer_fixture.h"
#include "tests/support/company_proxy.h"
#include "tests/support/file_server.h"
#include "tests/support/test_clock.h"

namespace {

/// Every way leads through one proxy.
struct OneProxy : NoProxies {
  explicit OneProxy(int port) : proxy{kHttpProxy, "127.0.0.1", port, "", ""} {}
  ProxyRoute GetRoute(const Welm::CStringT&, std::vector<ProxyInfo>& proxies) override {
    proxies = {proxy};
    return kProxiesFound;
  }
  bool GetEscapedProxyCredentials(const Welm::CStringT&, int32_t, Welm::CStringT& user,
                                  Welm::CStringT& password) override {
    user = "ann";
    password = "right";
    return isKnown;
  }
  int32_t ProxyAuthFailed(const Welm::CStringT&, int32_t, const Welm::CStringT&,
                          const Welm::CStringT&) override {
    ++questions;
    return 0;
  }
  const ProxyInfo proxy;
  std::atomic<bool> isKnown = false;
  std::atomic<int> questions = 0;
};

struct RealPeersTest : TransferTest {
  const std::string target = folder / "file.bin", file = Pattern(20'000'000);
};

TEST_F(RealPeersTest, AnOrdinaryServerGivesRangesOverBothVersionsOfHttp) {
  FileServer server;
  std::ofstream(server.Files() / "large", std::ios::binary) << file;
  std::ofstream(server.Files() / "empty").close();
  TransferRun run;
  for (const bool isTls : {false, true}) {
    for (const auto& [name, bytes] : {std::pair("large", file), {"empty", ""}}) {
      const auto request = Download(server.Url(name, isTls), target);
      ASSERT_TRUE(run.engine.Run(*request));
      EXPECT_TRUE(request->IsDownloadComplete());
      EXPECT_TRUE(BytesOf(target) == bytes);
      EXPECT_TRUE(IsAlone(target));
    }
  }
}

TEST_F(RealPeersTest, AFileThatComesPackedIsUnpackedInTheEnd) {
  FileServer server;
  std::string packed;
  std::mt19937 random(17);  // hardly gets smaller
  std::string noise(10'000'000, '\0');
  for (char& c : noise) c = char(random() % 64);
  ASSERT_TRUE(crypto::Gzip(noise, packed));
  std::ofstream(server.Files() / "noise.gz", std::ios::binary) << packed;
  TransferRun run;
  const auto request = Download(server.Url("noise"), target);
  request->EnableGzip({.gzip = 1, .keepPartialFile = 1});
  ASSERT_TRUE(run.engine.Run(*request));
  EXPECT_TRUE(BytesOf(target) == noise);
}

TEST_F(RealPeersTest, ACompanyProxyLetsTheTransferThroughOnceItKnowsTheLogin) {
  FileServer server;
  std::ofstream(server.Files() / "large", std::ios::binary) << file;
  CompanyProxy proxy;
  TestClock clock;
  for (const bool isTls : {false, true}) {
    OneProxy questions(proxy.Port());
    TransferRun run(&questions);
    const auto request = Download(server.Url("large", isTls), target);
    ASSERT_TRUE(run.engine.runner->AddRequest(request.get(), 1));
    ASSERT_TRUE(run.engine.TickUntil([&] { return questions.questions > 0; }));
    clock.Advance(Welm::TimeDelta::FromSeconds(100));  // the user looks for his password
    std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // the library looks each second
    questions.isKnown = true;
    run.engine.runner->OnProxyCredentialInput(0);
    ASSERT_TRUE(run.engine.TickUntil([&] { return !run.engine.finished.empty(); }));
    EXPECT_TRUE(request->IsDownloadComplete()) << request->GetHttpStatus();
    EXPECT_TRUE(BytesOf(target) == file);
  }
}

TEST_F(RealPeersTest, AForeignServerBehindARedirectLearnsNothingFromEitherStream) {
  Welm::SetDeploymentForTesting(R"({"domains": {"service": ["web.example"]}})");
  const std::string port = std::to_string(web.Port());
  web.On("/own", {.status = 302, .headers = {"Location: " + web.Url("/foreign")}});
  web.On("/foreign", [&](const ReceivedRequest& request) { return FileReply(request, file); });
  TransferRun run;
  const auto request = Download("https://web.example:" + port + "/own", target);
  request->AddResolveEntry("web.example:" + port + ":127.0.0.1");
  request->AddCookie("qmk", "secret");
  request->AddBearerAuthorization("secret");
  ASSERT_TRUE(run.engine.Run(*request));
  EXPECT_TRUE(BytesOf(target) == file);
  EXPECT_GE(web.Requests("/foreign").size(), 3u);
  for (const ReceivedRequest& each : web.Requests()) {
    const bool isOwn = each.Path() == "/own";
    EXPECT_EQ(each.Header("Cookie").empty(), !isOwn);
    EXPECT_EQ(each.Header("Authorization").empty(), !isOwn);
  }
  Welm::SetDeploymentForTesting("{}");
}

}  // namespace
