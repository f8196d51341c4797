// WebSocket channels of the host, through the client and its engine, to a peer that speaks frames.
#include <gmock/gmock.h>

#include "tests/qnet/client_fixture.h"
#include "tests/support/web_service.h"
#include "tests/support/websocket_peer.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct ChannelSink : IWebSocketSink {
  void Note(const Text& id, const std::string& note) {
    EXPECT_EQ(id, channel);
    notes.push_back(note);
  }
  void OnConnect(const Text& id, int32_t result) override {
    Note(id, "connect " + std::to_string(result));
  }
  void OnData(const Text& id, std::string_view data, int32_t type) override {
    Note(id, std::to_string(type) + " " + std::string(data));
    const std::string before(data);
    if (onData) onData();
    EXPECT_EQ(data, before);
  }
  void OnClose(const Text& id, int32_t code) override { Note(id, "close " + std::to_string(code)); }
  void OnCloseReason(const Text& id, std::string_view reason) override {
    Note(id, "reason " + std::string(reason));
  }
  Text channel;
  std::vector<std::string> notes;
  std::function<void()> onData;
};

struct Channels : testing::Test, ClientFixture {
  Channels() {
    host.InitWebSocketService(&sink);
    Answer([](WebSocketPeer& peer) {
      for (WebSocketFrame frame; peer.Read(frame);) {
        if (frame.payload == "bye") {
          peer.Write({.opcode = 8, .payload = "\x0f\xa0why"});
          peer.Write({.opcode = 1, .payload = "late"});
        } else {
          peer.Write({.opcode = frame.opcode, .payload = frame.payload});
        }
      }
    });
  }
  ~Channels() override { both.NotifyBeforeTerm(); }

  void Answer(std::function<void(WebSocketPeer&)> serve) {
    web.On("/ws", [serve = std::move(serve)](const ReceivedRequest& received) {
      return AcceptWebSocket(received, serve);
    });
  }
  void Open(const std::string& path = "/ws") {
    ASSERT_TRUE(service.Open("ws" + web.Url(path).substr(4), sink.channel, false));
  }
  void HearUntil(const std::string& note) {
    EXPECT_TRUE(TickUntil([&] { return std::ranges::count(sink.notes, note) != 0; })) << note;
  }
  bool HasEnded() {
    return !client.GetOpenRequests().Find([](const qNet::OpenRequest&) { return true; });
  }

  WebService web;
  ChannelSink sink;
  IWebSocketService& service = *host.GetWebSocketService();
};

TEST_F(Channels, CarryTextsAndBytesUntilTheyAreClosed) {
  Open();
  EXPECT_FALSE(service.SendText(sink.channel, "too early"));
  HearUntil("connect 0");
  clock.Set(clock.Now() + Welm::TimeDelta::FromSeconds(86400));  // nothing is older by that
  EXPECT_FALSE(service.SendText(sink.channel, ""));
  EXPECT_FALSE(service.SendText("other", "x"));
  EXPECT_TRUE(service.SendText(sink.channel, "one"));
  EXPECT_TRUE(service.Send(2, sink.channel, "two"));
  HearUntil("2 two");
  service.Close(sink.channel, 1000);
  HearUntil("close 0");
  EXPECT_THAT(sink.notes, ElementsAre("connect 0", "1 one", "2 two", "close 0"));
  Tick(2);
  EXPECT_FALSE(service.SendText(sink.channel, "x"));
}

TEST_F(Channels, EndWithWhatTheServerSays) {
  Open();
  HearUntil("connect 0");
  service.SendText(sink.channel, "bye");
  HearUntil("1 late");
  Pass(10);
  HearUntil("close 4000");
  EXPECT_THAT(sink.notes, ElementsAre("connect 0", "reason why", "1 late", "close 4000"));
}

/// As when a message opens a dialog, behind which the host goes on.
TEST_F(Channels, MayEndWhileTheHostTicksWithinACall) {
  Answer([](WebSocketPeer& peer) {
    peer.Write({.opcode = 1, .payload = "one"});
    WebSocketFrame frame;
    peer.Read(frame);
    for (const char* text : {"two", "three"}) peer.Write({.opcode = 1, .payload = text});
  });
  sink.onData = [&] {
    sink.onData = {};
    service.SendText(sink.channel, "next");
    HearUntil("close -1");
    Tick(3);
  };
  Open();
  HearUntil("close -1");
  Tick(3);
  EXPECT_THAT(sink.notes, ElementsAre("connect 0", "1 one", "1 two", "1 three", "close -1"));
}

/// What follows would belong to it for ever.
TEST_F(Channels, EndWithAFrameThatIsTooBig) {
  Answer([](WebSocketPeer& peer) {
    peer.Write(std::string("\x81\x7f\0\0\0\0\x80\0\0\0", 10));
    for (WebSocketFrame frame; peer.Read(frame);) peer.Write({.opcode = 1, .payload = "lost"});
  });
  Open();
  HearUntil("close 1009");
}

TEST_F(Channels, TellWhenThereIsNoConnection) {
  Open("/missing");
  HearUntil("connect 404");
  web.On("/silent", {.silent = true});
  Open("/silent");
  TickUntil([&] { return !web.Requests("/silent").empty(); });
  Pass(20);
  HearUntil("connect 1001");
  Welm::CStringT id;
  EXPECT_FALSE(service.Open("http://127.0.0.1/", id, false));
}

TEST_F(Channels, AskWhetherSomebodyIsThereAndGiveUp) {
  std::atomic<int> pings = 0;
  Answer([&](WebSocketPeer& peer) {
    for (WebSocketFrame frame; peer.Read(frame);) pings += frame.opcode == 9;
  });
  Open();
  HearUntil("connect 0");
  Pass(30);
  EXPECT_TRUE(TickUntil([&] { return pings == 1; }));
  Pass(16);
  HearUntil("close 1001");
  service.SetKeepAliveInterval(sink.channel, 10);
}

TEST_F(Channels, KeepTheirSinkUntilTheHostTakesItBack) {
  Open();
  HearUntil("connect 0");
  ChannelSink another;
  host.InitWebSocketService(&another);
  service.SendText(sink.channel, "one");
  HearUntil("1 one");
  sink.onData = [&] { host.InitWebSocketService(nullptr); };
  service.SendText(sink.channel, "two");
  HearUntil("1 two");
  service.Close(sink.channel, 1000);
  ASSERT_TRUE(TickUntil([&] { return HasEnded(); }));
  EXPECT_THAT(sink.notes, ElementsAre("connect 0", "1 one", "1 two"));
  EXPECT_THAT(another.notes, IsEmpty());
}

/// Also while one of them is calling.
TEST_F(Channels, MayAllBeClosedAtAnyTime) {
  Open();
  host.CloseAllWebSocketChannels();
  EXPECT_TRUE(TickUntil([&] { return HasEnded(); }));
  EXPECT_THAT(sink.notes, IsEmpty());

  Open();
  HearUntil("connect 0");
  sink.onData = [&] { host.CloseAllWebSocketChannels(); };
  service.SendText(sink.channel, "one");
  service.SendText(sink.channel, "two");
  HearUntil("1 one");
  EXPECT_TRUE(TickUntil([&] { return HasEnded(); }));
  EXPECT_THAT(sink.notes, ElementsAre("connect 0", "1 one"));
  Open();  // and is left to the end of the client
}

}  // namespace
