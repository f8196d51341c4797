// Messages that a real broker pushes.
#include "crypto/core/gzip.h"
#include "qWebService/request_client_side.h"
#include "tests/chat/chats.h"
#include "tests/support/company_proxy.h"
#include "tests/support/desktop_proxies.h"
#include "tests/support/message_broker.h"
#include "tests/support/web_service.h"
#include "tests/support/websocket_peer.h"

using namespace std::string_literals;

namespace {

struct PushSink : IMQTTServiceSink {
  void OnConnAck(int32_t code) override {
    notes.push_back("connected " + std::to_string(code));
    if (onConnected) onConnected();
  }
  void OnDisconnected(int32_t code) override { notes.push_back("gone " + std::to_string(code)); }
  void OnSubAck(int32_t code, int32_t id) override {
    notes.push_back("subscribed " + std::to_string(code) + " " + std::to_string(id));
  }
  void OnUnsubAck(int32_t code, int32_t) override {
    notes.push_back("unsubscribed " + std::to_string(code));
  }
  void OnMessage(const Text& sourceId, bool hasSourceId, std::string_view data,
                 const Text& topic) override {
    EXPECT_EQ(topic, "t/1");
    EXPECT_EQ(hasSourceId, !sourceId.empty());
    messages.emplace_back(data);
    if (onMessage) onMessage();
  }
  std::vector<std::string> notes, messages;
  std::function<void()> onConnected, onMessage;
};

struct PushedMessages : Chats {
  PushedMessages() {
    core.sinks.Add(&host);
    side.AfterInit();
    chat.SetMQTTSink(&push, "desktop", "agent");
  }
  ~PushedMessages() override { Stop(); }
  void Stop() {
    for (HubService* service : core.services) service->BeforeTerm();
    side.BeforeTerm();
  }

  bool TickUntil(const std::function<bool()>& holds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    while (!holds()) {
      if (std::chrono::steady_clock::now() > end) return false;
      side.OnIdle(clock.Now());
      for (HubService* service : core.services) service->OnIdle(clock.Now());
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
  }
  /// Takes the notes up to that one.
  void HearUntil(const std::string& note) {
    ASSERT_TRUE(TickUntil([&] { return std::ranges::count(push.notes, note) != 0; })) << note;
    push.notes.clear();
  }
  bool Connect(const std::string& url) { return mqtt.Connect(url, "me", "token"); }
  void Subscribe() {
    const int32_t id = mqtt.Subscribe({"t/1"});
    HearUntil("subscribed 0 " + std::to_string(id));
  }
  /// From now on there may be another connection.
  void TickOnce() {
    int ticks = 0;
    TickUntil([&] { return ticks++ == 2; });
  }

  struct Host : INVWebServiceSink {
    void OnProxyCredentialPrompt(const Welm::CStringT&, int32_t, const Welm::CStringT&) override {
      ++prompts;
    }
    int prompts = 0;
  } host;
  PushSink push;
  RequestClientSide side{core};
  IMQTTService& mqtt = *chat.GetMQTTService();
};

TEST_F(PushedMessages, ArriveAsTheyWereSent) {
  MessageBroker broker;
  EXPECT_EQ(mqtt.Publish("t/1", "s", 1, "x"), kMqttNotSent);
  ASSERT_TRUE(Connect(broker.Url()));
  EXPECT_FALSE(Connect(broker.Url()));
  HearUntil("connected 0");
  Subscribe();

  std::vector<std::string> sent = {std::string(1024, 'a'), std::string(1025, 'b')};
  for (int i = 0; i < 100; ++i) sent.push_back("message " + std::to_string(i));
  for (const std::string& data : sent) EXPECT_EQ(mqtt.Publish("t/1", "s", 1, data), 0);
  EXPECT_EQ(mqtt.Publish(std::string(65'536, 't'), "s", 1, "x"), kMqttNotSent);
  ASSERT_TRUE(TickUntil([&] { return push.messages.size() == sent.size(); }));
  EXPECT_EQ(push.messages, sent);

  EXPECT_EQ(mqtt.Unsubscribe({"t/1"}), 2);
  HearUntil("unsubscribed 128");
  EXPECT_TRUE(mqtt.Disconnect());
  HearUntil("gone 0");
  TickOnce();
  EXPECT_FALSE(mqtt.Disconnect());
}

TEST_F(PushedMessages, ComeAgainWhenTheBrokerIsBack) {
  MessageBroker broker;
  for (int i = 0; i < 2; ++i) {
    ASSERT_TRUE(Connect(broker.Url()));
    HearUntil("connected 0");
    broker.Kill();
    HearUntil("gone 0");
    TickOnce();
    ASSERT_TRUE(Connect(broker.Url()));
    HearUntil("connected 136");
    TickOnce();
    broker.Start();
  }
  ASSERT_TRUE(Connect(broker.Url()));
  HearUntil("connected 0");
  Subscribe();
}

TEST_F(PushedMessages, EndWithTheirUser) {
  MessageBroker broker;
  ASSERT_TRUE(Connect(broker.Url()));
  HearUntil("connected 0");
  for (HubService* service : core.services) service->SignedOut();
  HearUntil("gone 0");
  TickOnce();
  EXPECT_TRUE(Connect(broker.Url())) << "that of the next one";
}

TEST_F(PushedMessages, AreNotWaitedForWhenTheBrokerIsSilent) {
  MessageBroker broker;
  ASSERT_TRUE(Connect(broker.Url()));
  HearUntil("connected 0");
  Subscribe();  // so that the answer to the first ping has come, too
  broker.Freeze();
  clock.Advance(Welm::TimeDelta::FromSeconds(45));
  TickOnce();
  EXPECT_THAT(push.notes, IsEmpty());
  clock.Advance(Welm::TimeDelta::FromSeconds(1));
  HearUntil("gone 0");
}

TEST_F(PushedMessages, ComeFromTrustedBrokersOnly) {
  SecureBroker broker, strange(true);
  ASSERT_TRUE(Connect(strange.Url()));
  ASSERT_TRUE(TickUntil([&] { return !push.notes.empty(); }));
  EXPECT_NE(push.notes[0], "connected 0");
  push.notes.clear();
  TickOnce();
  ASSERT_TRUE(Connect(broker.Url()));
  HearUntil("connected 0");
  Subscribe();
  EXPECT_EQ(mqtt.Publish("t/1", "s", 1, "secure"), 0);
  EXPECT_TRUE(TickUntil([&] { return !push.messages.empty(); }));
}

TEST_F(PushedMessages, AreAskedForWithTheTokenOnSecureLinesOnly) {
  for (const std::string scheme : {"wss", "ws"}) {
    std::string greeting;
    std::atomic<bool> isGreeted = false;
    WebService web;
    web.On("/mqtt", [&](const ReceivedRequest& received) {
      return AcceptWebSocket(received, [&](WebSocketPeer& peer) {
        WebSocketFrame frame;
        if (peer.Read(frame)) greeting = frame.payload;
        isGreeted = true;
      });
    });
    const std::string url = scheme + "://127.0.0.1:" + std::to_string(web.Port()) + "/mqtt";
    ASSERT_TRUE(mqtt.Connect(url, "me", "s3cret"));
    ASSERT_TRUE(TickUntil([&] { return isGreeted && !push.notes.empty(); }));
    EXPECT_NE(greeting.find("agent"), greeting.npos);
    EXPECT_EQ(greeting.find("s3cret") != greeting.npos, scheme == "wss");
    push.notes.clear();
    TickOnce();
  }
}

/// The desktop knows its proxy before the client starts.
struct CompanyDesktop {
  CompanyDesktop() {
    desktop.SetMode("manual");
    desktop.SetIgnoredHost("elsewhere");
    desktop.SetServer("http", "127.0.0.1", company.Port());
  }
  DesktopProxies desktop;
  const CompanyProxy company;
};
struct PushedIntoACompany : CompanyDesktop, PushedMessages {};

TEST_F(PushedIntoACompany, PassItsProxyOnceTheLoginIsKnown) {
  SecureBroker broker;
  ASSERT_TRUE(TickUntil([&] { return core.client->GetProxyManager().IsDetected(); }));
  ASSERT_TRUE(Connect(broker.Url()));
  ASSERT_TRUE(TickUntil([&] { return host.prompts > 0; }));
  EXPECT_THAT(push.notes, IsEmpty());
  core.hostClient->UserInputUsernamePasswordForProxy("127.0.0.1", company.Port(), "ann", "right", 0,
                                                     1);
  HearUntil("connected 0");
  Subscribe();
  EXPECT_EQ(mqtt.Publish("t/1", "s", 1, "through"), 0);
  EXPECT_TRUE(TickUntil([&] { return !push.messages.empty(); }));
}

TEST_F(PushedMessages, AreLeftOutWhenTheyWouldFillTheMemory) {
  MessageBroker broker;
  ASSERT_TRUE(Connect(broker.Url()));
  HearUntil("connected 0");
  Subscribe();
  std::string packed;
  ASSERT_TRUE(crypto::Gzip(std::string(100'000'000, 0), packed));
  EXPECT_EQ(mqtt.Publish("t/1", "s", 2, packed), 0);
  EXPECT_EQ(mqtt.Publish("t/1", "s", 1, "after"), 0);
  ASSERT_TRUE(TickUntil([&] { return !push.messages.empty(); }));
  EXPECT_THAT(push.messages, ElementsAre("after"));
}

/// A broker that sends these, each in a message of its own, and answers pings.
struct WordedBroker {
  explicit WordedBroker(std::vector<std::string> packets) {
    web.On("/mqtt", [packets = std::move(packets)](const ReceivedRequest& received) {
      return AcceptWebSocket(received, [packets](WebSocketPeer& peer) {
        for (const std::string& packet : packets) peer.Write({.opcode = 2, .payload = packet});
        for (WebSocketFrame frame; peer.Read(frame);) {
          if (frame.opcode == 9) peer.Write({.opcode = 10});
          if (frame.payload == mqtt::WritePing()) peer.Write({.opcode = 2, .payload = "\xd0\0"s});
        }
      });
    });
  }
  std::string Url() const { return "ws" + web.Url("/mqtt").substr(4); }
  WebService web;
};

const std::string kWelcome = "\x20\x03\0\0\0"s;
std::string Message(const std::string& data) {
  return mqtt::WritePublish("t/1", "s", mqtt::kWithSource, data);
}

TEST_F(PushedMessages, EndWhenSomethingElseComes) {
  const std::string cut = Message("cut").substr(0, 20);
  for (const std::string& wrong : {R"({"error":"overloaded, try later"})"s, "<html>"s, cut}) {
    WordedBroker broker({kWelcome, wrong, Message("one"), Message("two"), Message("three")});
    ASSERT_TRUE(Connect(broker.Url()));
    HearUntil("gone 0");
    TickOnce();
  }
}

/// It reads as the beginning of a long packet.
TEST_F(PushedMessages, EndWhenAPacketNeverGetsWhole) {
  WordedBroker broker({kWelcome, "\x30\xff\xff\x7f"s, Message("lost")});
  ASSERT_TRUE(Connect(broker.Url()));
  HearUntil("connected 0");
  EXPECT_TRUE(TickUntil([&] {
    clock.Advance(Welm::TimeDelta::FromMilliseconds(100));
    return !push.notes.empty();
  }));
  EXPECT_THAT(push.notes, ElementsAre("gone 0"));
}

TEST_F(PushedMessages, MayStopTheModule) {
  WordedBroker broker({kWelcome + Message("one") + Message("two")});
  push.onMessage = [&] { Stop(); };
  ASSERT_TRUE(Connect(broker.Url()));
  ASSERT_TRUE(TickUntil([&] { return !push.messages.empty(); }));
  TickOnce();
  EXPECT_THAT(push.messages, ElementsAre("one"));
}

}  // namespace
