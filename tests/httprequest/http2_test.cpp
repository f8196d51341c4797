// Connections that carry several requests, when their server wants to end them.
#include <gtest/gtest.h>

#include <atomic>
#include <functional>

#include "httprequest/doubtful_connections.h"
#include "tests/httprequest/engine.h"
#include "tests/support/loopback_server.h"

namespace {

enum FrameType : uint8_t { kData = 0, kHeaders = 1, kSettings = 4, kGoAway = 7 };
constexpr uint8_t kAcknowledged = 1, kEndsStream = 1, kEndsHeaders = 4;

std::string BigEndian(uint32_t number) {
  return {char(number >> 24), char(number >> 16), char(number >> 8), char(number)};
}

std::string Frame(FrameType type, uint8_t flags, uint32_t stream, const std::string& payload = {}) {
  return BigEndian(uint32_t(payload.size())).substr(1) + char(type) + char(flags) +
         BigEndian(stream) + payload;
}

/// What a test's server does with a request: false ends the connection.
using Answer = std::function<bool(Stream& client, uint32_t stream)>;

bool Reply(Stream& client, uint32_t stream) {
  const std::string kStatus200 = "\x88";
  return client.Write(Frame(kHeaders, kEndsHeaders | kEndsStream, stream, kStatus200));
}

class Http2Server {
 public:
  explicit Http2Server(Answer answer) : m_answer(std::move(answer)) {}
  std::string Url() const { return "https://127.0.0.1:" + std::to_string(m_server.Port()); }

  std::atomic<int> received = 0;

 private:
  void Serve(Stream& client) {
    constexpr size_t kGreeting = 24;
    Read(client, kGreeting);
    client.Write(Frame(kSettings, 0, 0));
    for (std::string head; !(head = Read(client, 9)).empty();) {
      const auto number = [&](size_t at, size_t count) {
        uint32_t value = 0;
        for (size_t i = 0; i < count; ++i) value = value << 8 | uint8_t(head[at + i]);
        return value;
      };
      Read(client, number(0, 3));
      const uint8_t type = head[3], flags = head[4];
      if (type == kSettings && !(flags & kAcknowledged)) {
        client.Write(Frame(kSettings, kAcknowledged, 0));
      }
      const bool isWhole = (type == kHeaders || type == kData) && flags & kEndsStream;
      if (!isWhole) continue;
      ++received;
      if (!m_answer(client, number(5, 4))) return;
    }
  }

  /// Empty when the client has gone.
  static std::string Read(Stream& client, size_t size) {
    std::string bytes(size, '\0');
    for (size_t got = 0; got < size;) {
      const size_t more = client.Read(bytes.data() + got, size - got);
      if (!more) return {};
      got += more;
    }
    return bytes;
  }

  const Answer m_answer;
  LoopbackServer m_server{{.http2 = true}, [this](Stream& client) { Serve(client); }};
};

TEST(Http2, RequestsThatALeavingServerHasNotLookedAtGoOutAgain) {
  for (const int32_t method : {kGet, kPost}) {
    for (const bool isAlone : {false, true}) {
      std::atomic<int> answered = 0;
      // The second request on the same connection, the server says, it has not looked at, and never
      // will. Only then is the first one answered, unless the second is to be alone.
      Http2Server server([&](Stream& client, uint32_t stream) {
        const bool isFirst = client.Number() == 1 && stream == 1;
        if (isFirst) return !isAlone || Reply(client, 1);
        ++answered;
        if (client.Number() > 1) return Reply(client, stream);
        return client.Write(Frame(kGoAway, 0, 0, BigEndian(1) + BigEndian(0))) &&
               (isAlone || Reply(client, 1));
      });
      Engine engine;
      CHttpRequest first(7, server.Url(), method), second(7, server.Url(), method);
      ASSERT_TRUE(engine.runner->AddRequest(&first, 1));
      ASSERT_TRUE(engine.TickUntil(
          [&] { return isAlone ? engine.finished.size() == 1 : server.received == 1; }));
      ASSERT_TRUE(engine.runner->AddRequest(&second, 1));
      ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 2; }));
      EXPECT_EQ(first.GetHttpStatus(), 200);
      EXPECT_EQ(second.GetHttpStatus(), 200) << second.GetCurlCode();
      EXPECT_EQ(server.received, 3);
      EXPECT_EQ(answered, 2);
    }
  }
}

TEST(Http2, OnlyWhatDoesNoHarmIsRepeatedWhenAKeptConnectionEndsWithoutAWord) {
  for (const int32_t method : {kGet, kPost}) {
    Http2Server server([](Stream& client, uint32_t stream) {
      const bool ends = client.Number() == 1 && stream > 1;
      return !ends && Reply(client, stream);
    });
    Engine engine;
    CHttpRequest first(7, server.Url(), kGet), second(7, server.Url(), method);
    ASSERT_TRUE(engine.Run(first));
    ASSERT_TRUE(engine.Run(second));
    EXPECT_EQ(second.GetHttpStatus(), method == kGet ? 200 : 0) << second.GetCurlCode();
    EXPECT_EQ(server.received, method == kGet ? 3 : 2);
  }
}

TEST(Http2, ACancelledRequestHoldsUpNoOthers) {
  constexpr int kSilent = 30;  // more than a host gets that answers one request at a time
  Http2Server server([&](Stream& client, uint32_t stream) {
    const int number = server.received;
    const bool isSilent = number > 1 && number <= 1 + kSilent;
    return isSilent || Reply(client, stream);
  });
  CHttpRequest first(7, server.Url(), kGet), last(7, server.Url(), kGet);
  std::vector<std::unique_ptr<CHttpRequest>> silent;
  Engine engine;
  ASSERT_TRUE(engine.Run(first));
  for (int i = 0; i < kSilent; ++i) {
    silent.push_back(std::make_unique<CHttpRequest>(7, server.Url(), kGet));
    ASSERT_TRUE(engine.runner->AddRequest(silent.back().get(), 1));
  }
  ASSERT_TRUE(engine.TickUntil([&] { return server.received == 1 + kSilent; }));
  engine.runner->CancelRequest(silent[0].get(), 1);
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 2; }));
  EXPECT_TRUE(engine.Run(last));
  EXPECT_EQ(last.GetHttpStatus(), 200);
}

TEST(Http2, RequestsOnFormerConnectionsLeaveTheOthersRoom) {
  constexpr int kSilent = 20;  // as many connections as a host gets
  for (const bool areGivenUp : {true, false}) {
    Http2Server server([&](Stream& client, uint32_t stream) {
      const bool isSilent = client.Number() > 1 && client.Number() <= 1 + kSilent;
      return isSilent || Reply(client, stream);
    });
    CHttpRequest first(7, server.Url(), kGet), last(7, server.Url(), kGet);
    std::vector<std::unique_ptr<CHttpRequest>> silent;
    Engine engine;
    ASSERT_TRUE(engine.Run(first));
    for (int i = 1; i <= kSilent; ++i) {
      DoubtConnections();
      silent.push_back(std::make_unique<CHttpRequest>(7, server.Url(), kGet));
      ASSERT_TRUE(engine.runner->AddRequest(silent.back().get(), 1));
      ASSERT_TRUE(engine.TickUntil([&] { return server.received == 1 + i; }));
    }
    DoubtConnections();
    for (const auto& each : silent) {
      if (areGivenUp) each->MarkAborted(1);
    }
    EXPECT_TRUE(engine.Run(last));
    EXPECT_EQ(engine.finished.size(), 2u) << "it waits for none of them";
    EXPECT_EQ(last.GetHttpStatus(), 200);
  }
}

TEST(Http2, ManyRequestsThatWereGivenUpOnOneConnectionMakeRoomForOneMore) {
  constexpr int kSilent = 90, kMost = 20;
  std::atomic<int> connections = 0;
  Http2Server server([&](Stream& client, uint32_t stream) {
    connections = std::max<int>(connections, client.Number());
    const bool isSilent = client.Number() == 1 && stream > 1;
    return isSilent || Reply(client, stream);
  });
  std::vector<std::unique_ptr<CHttpRequest>> requests;
  Engine engine;
  const auto submit = [&](int count) {
    for (int i = 0; i < count; ++i) {
      requests.push_back(std::make_unique<CHttpRequest>(7, server.Url(), kGet));
      engine.runner->AddRequest(requests.back().get(), 1);
    }
  };
  submit(1);
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 1; }));
  submit(kSilent);
  ASSERT_TRUE(engine.TickUntil([&] { return server.received == 1 + kSilent; }));
  for (const auto& each : requests) each->MarkAborted(1);
  DoubtConnections();
  submit(kSilent);
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 1 + kSilent; }));
  EXPECT_LE(connections, 1 + kMost);
}

}  // namespace
