// Names that are looked up: for the host, and for PAC scripts.
#include <gmock/gmock.h>

#include "platform/deployment.h"
#include "proxy/pac_script.h"
#include "qWebService/hub.h"
#include "tests/support/dns_server.h"
#include "tests/support/recording_host.h"
#include "tests/support/started_host.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

class Dns : public StartedHost {
 protected:
  void SetUp() override {
    if (!server) GTEST_SKIP() << "this machine allows no DNS server";
    Welm::SetDeploymentForTesting(server.Deployment());
  }
  DnsServer server;
};

struct ModuleReplies : RecordingHost {
  void OnModuleReply(const Welm::CStringT& reply) override { Note("OnModuleReply", reply); }
};

TEST_F(Dns, TellsTheHostTheTextsOfADomain) {
  server.SetTexts("t.example", {"v=1", "x"});
  server.Drop(1);
  ModuleReplies host;
  CNVWebService hub;
  hub.NotifyAfterInit();
  hub.AddSink(&host);
  EXPECT_TRUE(hub.HandleQBRequest("Gg8KAnExEgl0LmV4YW1wbGU="));
  for (int i = 0; i < 60000 && host.Notes().empty(); ++i) {
    hub.OnIdle();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  EXPECT_THAT(host.TakeNotes(), ElementsAre("OnModuleReply(Gg4KAnExEgAaA3Y9MRoBeA==)"));
  EXPECT_THAT(server.Queries(), SizeIs(testing::Ge(2)));

  // One more may be under way when everything ends.
  server.Drop(1);
  EXPECT_TRUE(hub.HandleQBRequest("Gg8KAnExEgl0LmV4YW1wbGU="));
  hub.NotifyBeforeTerm();
  EXPECT_THAT(host.TakeNotes(), IsEmpty());
}

TEST_F(Dns, AsksNobodyForAnAddress) {
  const Deadline never{std::chrono::steady_clock::now() + std::chrono::hours(1)};
  EXPECT_THAT(LookUpAddresses("127.0.0.1", AF_UNSPEC, never), ElementsAre("127.0.0.1"));
  EXPECT_THAT(LookUpAddresses("::1", AF_UNSPEC, never), ElementsAre("::1"));
  EXPECT_THAT(server.Queries(), IsEmpty());
  Welm::SetDeploymentForTesting(R"({"network": {"dns_servers": ["nonsense"]}})");
  EXPECT_THAT(LookUpAddresses("h.example", AF_UNSPEC, never), IsEmpty());
}

struct TextLookups : Dns {
  /// Ticks until there are so many.
  const std::vector<DnsTxtLookupResult>& Results(size_t count) {
    for (int i = 0; i < 60000 && results.size() < count; ++i) {
      lookups.OnIdle(Welm::Time::Now());
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return results;
  }
  std::vector<DnsTxtLookupResult> results;
  DnsTxtLookups lookups{[this](const DnsTxtLookupResult& result) { results.push_back(result); }};
};

TEST_F(TextLookups, AreAllAnswered) {
  server.SetTexts("t.example", {std::string(255, 'x'), ""});
  lookups.LookUp("1", "t.example");
  lookups.LookUp("2", "missing.example");
  ASSERT_THAT(Results(2), SizeIs(2));
  std::ranges::sort(results, {}, &DnsTxtLookupResult::requestId);
  EXPECT_EQ(results[0].error, "");
  EXPECT_THAT(results[0].records, ElementsAre(std::string(255, 'x'), ""));
  EXPECT_THAT(results[1].error, HasSubstr("looking up TXT failed: [4] "));
  EXPECT_EQ(results[1].domain, "missing.example");

  server.Drop(1);
  lookups.LookUp("3", "t.example");  // and nobody waits for it
}

TEST_F(TextLookups, AskTheServersThatAreKnownNow) {
  DnsServer other;
  server.SetTexts("t.example", {"one"});
  other.SetTexts("t.example", {"other"});
  const std::pair<std::string, const char*> kCases[] = {
      {R"({"network": {"dns_servers": ["nonsense"]}})", "Init error"},
      {server.Deployment(), "one"},
      {other.Deployment(), "other"},
  };
  for (const auto& [deployment, expected] : kCases) {
    Welm::SetDeploymentForTesting(deployment);
    lookups.LookUp("1", "t.example");
    ASSERT_THAT(Results(1), SizeIs(1));
    EXPECT_THAT(results[0].error + testing::PrintToString(results[0].records), HasSubstr(expected));
    results.clear();
  }
}

TEST_F(Dns, ServesScriptsAndRemembersForAMinute) {
  server.SetAddress("h.example", "10.1.2.3");
  constexpr char kScript[] =
      "function FindProxyForURL(url, host) {"
      "  return isInNet(host, '10.0.0.0', '255.0.0.0') ? 'PROXY ' + dnsResolve(host) : 'DIRECT' }";
  auto script = QuroProxy::PacScript::Load(kScript, {}, std::chrono::minutes(1));
  const auto ask = [&](const char* host) {
    std::vector<QuroProxy::ProxyServerSpec> proxies;
    const bool isAnswered = script && script->FindProxies("https://h/", host, proxies);
    return isAnswered && !proxies.empty() ? QuroProxy::ProxyServerToURI(proxies[0]) : "";
  };
  const auto countQueries = [&](const std::string& host) {
    // The server takes one after the other, so with this answer it has also seen what was repeated.
    const Deadline patient{std::chrono::steady_clock::now() + std::chrono::minutes(1)};
    LookUpAddresses("last.example", AF_INET, patient);
    return std::ranges::count(server.Queries(), host);
  };
  EXPECT_EQ(ask("h.example"), "10.1.2.3:80");
  EXPECT_EQ(ask("missing.example"), "direct://");
  const auto known = countQueries("h.example"), missing = countQueries("missing.example");
  EXPECT_THAT(server.Queries(), testing::Not(Contains("")))
      << "what has no address isn't looked up";
  EXPECT_EQ(ask("h.example"), "10.1.2.3:80");
  EXPECT_EQ(ask("missing.example"), "direct://");
  EXPECT_EQ(countQueries("h.example"), known);
  EXPECT_EQ(countQueries("missing.example"), missing);

  // Silence costs some time, and only once. The script still has its say, in the fifth of a second
  // that is left to it. A busy machine may take that away, but not time and again.
  server.Drop(1000);
  Welm::CStringT answer;
  for (int i = 0; i < 10 && answer.empty(); ++i) {
    script = QuroProxy::PacScript::Load(kScript, {});
    answer = ask("silent.example");
  }
  EXPECT_EQ(answer, "direct://");
  server.Drop(0);
  const auto dropped = countQueries("silent.example");
  EXPECT_GT(dropped, 0);
  EXPECT_EQ(ask("silent.example"), "direct://");
  EXPECT_EQ(countQueries("silent.example"), dropped);
}

}  // namespace
