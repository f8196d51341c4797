// Questions to the user: certificates, and logins of proxies.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/log.h"
#include "qNet/cert_description.h"
#include "tests/qnet/client_fixture.h"
#include "tests/support/web_service.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

constexpr char kDescription[] =
    "FingerPrint:AA:BB;SN:7;Subject:s.example;Issuer:I;CA FingerPrint:CC;Request Host:h;Error:19;";

struct Questions : testing::Test, ClientFixture {
  /// A request whose server was refused comes back.
  void ComeBack(int32_t curlCode = 60, const char* certificate = kDescription, int32_t mayAsk = 1) {
    auto request = Request(web.Url("/a"));
    request->SetCertWarningAllowed(mayAsk);
    HttpReply reply;
    reply.curlCode = curlCode;
    reply.certInfo = certificate;
    request->SetReply(std::move(reply));
    client.AddPendingRequest(std::move(request), qNet::kForCaptcha);
    client.FlushPendingRequests(qNet::kForCaptcha, true);
  }
  WebService web;
};

TEST_F(Questions, TheUserDecidesAndTheRequestGoesOutAgain) {
  constexpr int kCertificateLog = 1008;
  Welm::ResetLog();
  web.On("/a", ScriptedReply{});
  ComeBack();
  EXPECT_THAT(Welm::DumpLog(kCertificateLog), testing::HasSubstr(" %VTLS% failed, url:"));
  ASSERT_THAT(hub.questions, SizeIs(1));
  const CertItem item = hub.questions[0].item;
  EXPECT_EQ(item.fingerPrint, "AA:BB");
  EXPECT_EQ(item.caFingerPrint, "CC");
  EXPECT_EQ(item.dnsNames, "s.example");
  EXPECT_THAT(hub.done, IsEmpty());

  host.VTLS_ConfirmAcceptCertItem(item, 1, 0);
  ASSERT_TRUE(TickUntil([&] { return !hub.done.empty(); }));
  EXPECT_THAT(hub.done, ElementsAre(testing::EndsWith(" 200")));
  client.AddAcceptedCertificates({item});
  EXPECT_THAT(hub.trusted, ElementsAre("AA:BB@h;", "AA:BB@h;"));
}

TEST(CertificateQuestion, OfARealServerIsAskedOnce) {
  ServerIdentity unknown;
  unknown.foreign_authority = true;
  WebService web(unknown);
  web.On("/a", ScriptedReply{.body = "hello"});
  ClientFixture fixture;
  fixture.client.SubmitRequest(Request(web.Url("/a")));
  ASSERT_TRUE(fixture.TickUntil([&] { return !fixture.hub.questions.empty(); }));
  EXPECT_THAT(web.Requests(), IsEmpty());
  fixture.host.VTLS_ConfirmAcceptCertItem(fixture.hub.questions[0].item, 1, 0);
  ASSERT_TRUE(fixture.TickUntil([&] { return !fixture.hub.done.empty(); }));
  fixture.client.SubmitRequest(Request(web.Url("/a")));
  ASSERT_TRUE(fixture.TickUntil([&] { return fixture.hub.done.size() == 2; }));
  EXPECT_THAT(fixture.hub.bodies, ElementsAre("hello", "hello"));
  EXPECT_THAT(fixture.hub.questions, SizeIs(1));
}

TEST(CertificateQuestion, IsNotAskedAgainHoweverTheServerWasTypedWhenItWasAccepted) {
  ServerIdentity unknown;
  unknown.foreign_authority = true;
  WebService web(unknown);
  web.On("/a", ScriptedReply{.body = "hello"});
  const std::string url = "https://LocalHost:" + std::to_string(web.Port()) + "/a";
  CertItem item;
  {
    ClientFixture fixture;
    fixture.client.SubmitRequest(Request(url));
    ASSERT_TRUE(fixture.TickUntil([&] { return !fixture.hub.questions.empty(); }));
    item = fixture.hub.questions[0].item;
  }
  item.requestHost = "LocalHost";  // as hosts may have kept it
  ClientFixture fixture;
  fixture.client.AddAcceptedCertificates({item});
  fixture.client.SubmitRequest(Request(url));
  ASSERT_TRUE(fixture.TickUntil(
      [&] { return !fixture.hub.done.empty() || !fixture.hub.questions.empty(); }));
  EXPECT_THAT(fixture.hub.questions, IsEmpty());
  EXPECT_THAT(fixture.hub.bodies, ElementsAre("hello"));
}

TEST_F(Questions, ARefusedCertificateFailsTheRequest) {
  for (const int accept : {0, 1}) {
    ComeBack();
    CertItem item = hub.questions.back().item;
    if (accept) item.issuer.clear();  // can't be accepted, whatever the user says
    host.VTLS_ConfirmAcceptCertItem(item, accept, 0);
  }
  EXPECT_THAT(hub.codes, ElementsAre(68, 68));
  EXPECT_THAT(hub.trusted, IsEmpty());
  EXPECT_THAT(web.Requests(), IsEmpty());
}

TEST_F(Questions, MayBeAnsweredAtOnce) {
  struct Host : qNet::IUrlRequestSink {
    explicit Host(qNet::IUrlRequestClient& client) : client(client) {}
    bool ConfirmCertItem(const CertQuestion& question) override {
      client.VTLS_ConfirmAcceptCertItem(question.item, accepts, 0);
      return true;
    }
    qNet::IUrlRequestClient& client;
    int32_t accepts = 0;
  } asked(host);
  host.SetUrlRequestSink(&asked);
  ComeBack();
  EXPECT_THAT(hub.codes, ElementsAre(68));
  asked.accepts = 1;
  ComeBack();
  EXPECT_TRUE(TickUntil([&] { return hub.done.size() == 2; }));
}

TEST_F(Questions, NobodyIsAskedInVain) {
  ComeBack(35);
  ComeBack(60, "SN:7;Issuer:I;DNS Names:h;");
  ComeBack(60, "FingerPrint:AA;Subject:s;DNS Names:;Issuer:I;");
  ComeBack(60, kDescription, 0);
  EXPECT_THAT(hub.questions, IsEmpty());
  EXPECT_THAT(hub.done, SizeIs(4));
}

TEST(CertDescription, NoTextOfTheCertificateNamesAnotherFingerprint) {
  const CertItem item =
      ReadCertDescription("CA FingerPrint:CC;FingerPrint:AA;Subject:x;FingerPrint:EE;");
  EXPECT_EQ(item.fingerPrint, "AA");
  EXPECT_EQ(item.caFingerPrint, "CC");
}

struct Logins : qNetProxyManager {
  void StoreProxyCredentials(const ProxyInfo& proxy) override {
    log.push_back(proxy.host + " " + proxy.user + " " + proxy.password);
  }
  void SaveProxyCredentials() override { log.push_back("saved"); }
  std::vector<std::string> log;
};

TEST(ProxyLogins, AreStoredUnlessCancelledAndSavedWhenAsked) {
  ClientFixture fixture(std::make_unique<Logins>());
  const auto& log = static_cast<Logins&>(fixture.client.GetProxyManager()).log;
  Welm::ResetLog();
  fixture.host.UserInputUsernamePasswordForProxy("p", 1, "ann", "pw", 1, 1);
  fixture.host.UserInputUsernamePasswordForProxy("p", 1, "ann", "pw", 0, 0);
  EXPECT_THAT(log, ElementsAre("saved", "p ann pw"));
  EXPECT_THAT(Welm::DumpLog(), testing::Not(testing::HasSubstr("ann")));
}

}  // namespace
