// WebSocket connections through the whole engine, to a peer that speaks real frames.
#include <gmock/gmock.h>

#include "httprequest/websocket_interfaces.h"
#include "platform/stores.h"
#include "tests/httprequest/engine.h"
#include "tests/support/scripted_proxy.h"
#include "tests/support/temp_folder.h"
#include "tests/support/web_service.h"
#include "tests/support/websocket_peer.h"

namespace {

using testing::ElementsAre;

/// What a channel hears, in order.
struct Channel : IWebSocketConnectionCallback {
  void OnConnected(IWebSocketDataSender* s) override { sender = s; }
  void OnDataReceived(std::string bytes) override { received += bytes; }
  void OnDataSent(std::string message, int32_t) override { sent.push_back(std::move(message)); }
  void OnError(int32_t code) override { errors.push_back(code); }
  void OnIdle() override { ++idles; }

  IWebSocketDataSender* sender = nullptr;
  std::string received;
  std::vector<std::string> sent;
  std::vector<int32_t> errors;
  int idles = 0;
};

std::string Text(const std::string& payload) {
  return WebSocketFrame{.opcode = 1, .payload = payload, .masked = true}.Encode();
}

std::string FromServer(const std::string& payload) {
  return WebSocketFrame{.opcode = 1, .payload = payload}.Encode();
}

struct WebSocket : testing::Test {
  WebSocket() { request.SetWebSocketListener(&channel); }

  void Answer(std::function<void(WebSocketPeer&)> serve) {
    web.On("/ws", [serve = std::move(serve)](const ReceivedRequest& received) {
      return AcceptWebSocket(received, serve);
    });
  }

  bool Connect() {
    return engine.runner->AddRequest(&request, 1) &&
           engine.TickUntil([&] { return channel.sender || !channel.errors.empty(); }) &&
           channel.sender;
  }

  /// The owner gives the request up, as a channel does after an error.
  void Close() {
    engine.runner->CancelRequest(&request, 1);
    EXPECT_TRUE(engine.TickUntil([&] { return !engine.finished.empty(); }));
  }

  WebService web;
  Channel channel;
  Engine engine;
  CHttpRequest request{7, web.Url("/ws?x=1"), kGet, "", 0, 1, 1};
};

void Echo(WebSocketPeer& peer) {
  for (WebSocketFrame frame; peer.Read(frame);) {
    if (!peer.Write({.opcode = frame.opcode, .payload = frame.payload})) return;
  }
}

TEST_F(WebSocket, CarriesFramesBothWays) {
  Answer(Echo);
  ASSERT_TRUE(Connect());
  channel.sender->SendData("");
  for (const char* text : {"one", "two", "three"}) channel.sender->SendData(Text(text));
  const std::string expected = FromServer("one") + FromServer("two") + FromServer("three");
  EXPECT_TRUE(engine.TickUntil([&] { return channel.received.size() == expected.size(); }));
  EXPECT_EQ(channel.received, expected);
  EXPECT_THAT(channel.sent, ElementsAre(Text("one"), Text("two"), Text("three")));
  const int before = channel.idles;
  EXPECT_TRUE(engine.TickUntil([&] { return channel.idles > before; }));
  Close();
  EXPECT_TRUE(channel.errors.empty());
}

TEST_F(WebSocket, SendsTheUpgradeThatServersKnow) {
  const TempFolder folder;
  Welm::OpenPropertyStore(folder / "properties");
  Welm::GetQuroAppPropDataApi()->Write("com.quro.client.GUID",
                                       "0A1B2C3D-4E5F-6071-8293-A4B5C6D7E8F9");
  Answer(Echo);
  request.AddHeader("X-Own: 1");
  ASSERT_TRUE(Connect());
  const ReceivedRequest received = web.Requests().at(0);
  EXPECT_EQ(received.target, "/ws?x=1");
  EXPECT_THAT(received.headers,
              ElementsAre("Host: 127.0.0.1:" + std::to_string(web.Port()), "Upgrade: websocket",
                          "Connection: Upgrade", "Sec-WebSocket-Key: MEExQjJDM0QtNEU1Ri02MA==",
                          "Sec-WebSocket-Version: 13", testing::StartsWith("QM-CAP:"),
                          "QM-PROP: Mac.Quro", "X-Own: 1"));
  Close();
  Welm::OpenPropertyStore("");
}

TEST_F(WebSocket, InTheClearTakesAProxysTunnel) {
  ScriptedProxy proxy;
  Answer(Echo);
  request.SetURL("http://127.0.0.1:" + std::to_string(web.Port()) + "/ws");
  request.SetProxy("127.0.0.1:" + std::to_string(proxy.Port()));
  ASSERT_TRUE(Connect());
  EXPECT_EQ(proxy.Requests().at(0).method, "CONNECT");
  channel.sender->SendData(Text("through"));
  EXPECT_TRUE(engine.TickUntil([&] { return channel.received == FromServer("through"); }));
  Close();
}

TEST_F(WebSocket, GoesOnWhereAFullSocketStopped) {
  std::atomic<bool> read = false;
  Answer([&](WebSocketPeer& peer) {
    while (!read) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    Echo(peer);
  });
  // Made first, so that the socket isn't full for as long as that takes.
  std::vector<std::string> messages;
  std::string expected;
  for (int i = 0; i < 40; ++i) {
    std::string payload(500'000, char('a' + i % 26));
    payload += std::to_string(i);
    messages.push_back(Text(payload));
    expected += FromServer(payload);
  }
  ASSERT_TRUE(Connect());
  for (std::string& message : messages) channel.sender->SendData(std::move(message));
  // Another request is not held up by the full socket.
  web.On("/other", {.body = "here"});
  CHttpRequest other(7, web.Url("/other"), kGet);
  EXPECT_TRUE(engine.Run(other));
  EXPECT_LT(channel.sent.size(), 40u);
  engine.finished.clear();

  read = true;
  EXPECT_TRUE(engine.TickUntil([&] { return channel.received.size() >= expected.size(); }));
  EXPECT_TRUE(channel.received == expected);
  EXPECT_EQ(channel.sent.size(), 40u);
  Close();
}

TEST_F(WebSocket, TakesAnAnswerInPiecesAndWhatFollowsIt) {
  const std::string frame = FromServer("hello");
  LoopbackServer server({}, [&](Stream& stream) {
    ReceivedRequest received;
    RequestReader(stream).Next(received);
    stream.Write("HTTP/1.1 101 Switching Protocols\r\nUpgrade: web");
    stream.Pause(30);
    stream.Write("socket\r\n\r\n" + frame.substr(0, 3));
    stream.Pause(30);
    stream.Write(frame.substr(3));
    stream.Pause(-1);
  });
  request.SetURL("https://127.0.0.1:" + std::to_string(server.Port()) + "/");
  ASSERT_TRUE(Connect());
  EXPECT_TRUE(engine.TickUntil([&] { return channel.received == frame; }));
  Close();
}

TEST_F(WebSocket, EndsAHandshakeThatDoesNotEnd) {
  LoopbackServer server({}, [&](Stream& stream) {
    ReceivedRequest received;
    RequestReader(stream).Next(received);
    stream.Write("HTTP/1.1 101 Switching Protocols\r\n");
    while (stream.Write("X-Endless: " + std::string(10'000, 'x') + "\r\n")) continue;
  });
  request.SetURL("https://127.0.0.1:" + std::to_string(server.Port()) + "/");
  EXPECT_FALSE(Connect());
  EXPECT_THAT(channel.errors, ElementsAre(8));
  Close();
}

TEST_F(WebSocket, ReportsARefusedHandshakeAndABrokenConnection) {
  web.On("/ws", {.status = 403});
  EXPECT_FALSE(Connect());
  EXPECT_THAT(channel.errors, ElementsAre(403));
  Close();

  Answer([](WebSocketPeer& peer) { peer.Write({.opcode = 8, .payload = "\x03\xE8"}); });
  Channel second;
  CHttpRequest again(7, web.Url("/ws"), kGet, "", 0, 1, 1);
  again.SetWebSocketListener(&second);
  engine.runner->AddRequest(&again, 1);
  EXPECT_TRUE(engine.TickUntil([&] { return !second.errors.empty(); }));
  EXPECT_EQ(second.received, std::string("\x88\x02\x03\xE8")) << "what came before the end counts";
  second.sender->SendData(Text("too late"));
  engine.runner->CancelRequest(&again, 1);
  EXPECT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 2; }));
}

TEST_F(WebSocket, LetsACloseFrameLeaveFirstAndForgetsADetachedChannel) {
  std::atomic<int> last = 0;
  Answer([&](WebSocketPeer& peer) {
    for (WebSocketFrame frame; peer.Read(frame);) last = frame.opcode;
    last = last + 100;  // the connection has ended
  });
  ASSERT_TRUE(Connect());
  channel.sender->SendData(WebSocketFrame{.opcode = 8, .payload = "xx", .masked = true}.Encode());
  channel.sender->CleanupConnection();
  channel.sender->Detach();
  EXPECT_TRUE(engine.TickUntil([&] { return last == 108; }));
  Close();
  EXPECT_TRUE(channel.sent.empty());
  EXPECT_TRUE(channel.errors.empty());
}

}  // namespace
