// Networks that swallow packets, as a tunnel or a far Wi-Fi does.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "httprequest/curl_request.h"
#include "httprequest/doubtful_connections.h"
#include "tests/qnet/client_fixture.h"
#include "tests/support/swallowed_packets.h"
#include "tests/support/web_service.h"

namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;
using testing::SizeIs;

constexpr char kNotAllowed[] = "this machine lets only administrators swallow packets";

struct SwallowingNetwork : testing::Test, ClientFixture {
  SwallowingNetwork() { SetPatienceForTesting(8); }  // a second for connecting
  ~SwallowingNetwork() override { SetPatienceForTesting(120); }

  bool WaitForResults(size_t count) {
    return TickUntil([&] { return hub.done.size() == count; });
  }
  WebService web;
};

TEST_F(SwallowingNetwork, AConnectionThatIsNeverMadeEnds) {
  if (!SwallowedPackets::AreAllowed()) GTEST_SKIP() << kNotAllowed;
  constexpr int32_t kTimedOut = 28;
  const SwallowedPackets swallowed(web.Port());
  client.SubmitRequest(Request(web.Url("/a")));
  ASSERT_TRUE(WaitForResults(1));
  EXPECT_THAT(hub.codes, ElementsAre(kTimedOut));
}

TEST_F(SwallowingNetwork, AKeptConnectionThatDiedIsReplaced) {
  if (!SwallowedPackets::AreAllowed()) GTEST_SKIP() << kNotAllowed;
  web.On("/a", ScriptedReply{});
  client.SubmitRequest(Request(web.Url("/a")));
  ASSERT_TRUE(WaitForResults(1));
  const SwallowedPackets swallowed(web.Port(), SwallowedPackets::kOfOpenConnections);
  client.SubmitRequest(Request(web.Url("/a")));
  ASSERT_TRUE(WaitForResults(2));
  EXPECT_THAT(hub.done, testing::Each(EndsWith(" 200")));
  EXPECT_NE(web.Requests().at(0).connection, web.Requests().at(1).connection);
}

/// A proxy goes on confirming packets that lead nowhere.
TEST_F(SwallowingNetwork, AConnectionThatMayBeDeadGetsNoMoreCalls) {
  DoubtConnections();  // by this test's clock: those of others have been ahead
  Pass(5);
  const auto bothAreThere = std::make_shared<std::atomic<bool>>(false);
  web.On("/both", ScriptedReply{.after = bothAreThere});
  for (int i = 0; i < 2; ++i) client.SubmitRequest(Request(web.Url("/both")));
  ASSERT_TRUE(TickUntil([&] { return web.Requests().size() == 2; }));
  *bothAreThere = true;
  ASSERT_TRUE(WaitForResults(2));

  const std::function<void()> reasons[] = {
      [&] {
        web.On("/silent", {.silent = true});
        client.SubmitRequest(Request(web.Url("/silent")));
        ASSERT_TRUE(TickUntil([&] { return !web.Requests("/silent").empty(); }));
        hub.limit = 1;
        Pass(1);
        Tick();
        hub.limit = 0;
      },
      [&] { Pass(3600); },  // asleep
      [&] { DoubtConnections(); },
  };
  web.On("/a", ScriptedReply{});
  int newest = 2;
  for (const auto& happen : reasons) {
    happen();
    client.SubmitRequest(Request(web.Url("/a")));
    ASSERT_TRUE(WaitForResults(hub.done.size() + 1));
    EXPECT_GT(web.Requests().back().connection, newest);
    newest = web.Requests().back().connection;
  }
}

TEST_F(SwallowingNetwork, ACallThatWasGivenUpIsNotMadeWhenTheNetworkReturns) {
  if (!SwallowedPackets::AreAllowed()) GTEST_SKIP() << kNotAllowed;
  std::atomic<int> connections = 0, ended = 0;
  std::atomic<size_t> bytes = 0;
  LoopbackServer server({}, [&](Stream& stream) {
    ++connections;
    char part[1000];
    while (const size_t count = stream.Read(part, sizeof part)) bytes += count;
    ++ended;
  });
  SetPatienceForTesting(120);
  {
    const SwallowedPackets swallowed(server.Port());
    client.SubmitRequest(Request("https://127.0.0.1:" + std::to_string(server.Port()), kPost));
    TickFor(50);
    hub.limit = 15;
    Pass(15);
    Tick();
    EXPECT_THAT(hub.done, ElementsAre(EndsWith(" failed")));
  }
  ASSERT_TRUE(TickUntil([&] { return connections == 1 && ended == 1; }));
  EXPECT_EQ(bytes, 0u);
  EXPECT_THAT(hub.done, SizeIs(1));
}

}  // namespace
