// uses: module_host test_support proto
// A network that swallows everything for a minute, as in a lift or a tunnel, while calls, a
// download, a WebSocket and a message channel are under way: how long each needs to work again, and
// whether anything was done twice. It needs root, and Debian's package nftables.
#include <sched.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <functional>
#include <map>
#include <set>
#include <thread>

#include "bench/served_module.h"
#include "catalogue/meeting.h"
#include "chat/mqtt_api.h"
#include "chat/websocket_api.h"
#include "tests/support/message_broker.h"
#include "tests/support/ranged_file.h"
#include "tests/support/websocket_peer.h"

namespace {

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

constexpr auto kUsualTime = 10s, kOutage = 60s, kLongest = 180s;

void Run(const char* command) {
  Require(system(command) == 0, command);
}

/// Of this process and all that it starts.
struct Network {
  Network() {
    Require(unshare(CLONE_NEWNET) == 0, "a network of its own needs root");
    Run("ip link set lo up");
    Run("nft list tables");  // else its lack would show when everything is under way
  }
  void Swallow() {
    Run("nft 'add table inet outage; add chain inet outage input "
        "{ type filter hook input priority 0; policy drop; }'");
  }
  void Return() { Run("nft delete table inet outage"); }
};

/// Something that the host does again and again, each time with a number of its own.
class Activity {
 public:
  explicit Activity(const char* name) : m_name(name) {}

  int Next() { return ++m_sent; }
  bool IsDue() {
    if (Clock::now() < m_next) return false;
    m_next = Clock::now() + 500ms;
    return true;
  }
  void HasWorked(int number) {
    if (number > m_sentBefore && !m_worksSince) m_worksSince = Clock::now();
    m_isRepeated |= !m_seen.insert(number).second;
  }
  /// From now on.
  void NetworkReturns() {
    m_returned = Clock::now();
    m_sentBefore = m_sent;
    m_worksSince.reset();
  }
  bool WorksAgain() const { return m_worksSince.has_value(); }
  void Tell() const {
    const std::chrono::duration<double> after =
        m_worksSince.value_or(Clock::time_point::max()) - m_returned;
    printf("%-16s %s works after %.1f s; %s\n", m_name, WorksAgain() ? "" : "NEVER", after.count(),
           m_isRepeated ? "something came TWICE" : "nothing came twice");
  }

 private:
  const char* m_name;
  int m_sent = 0, m_sentBefore = 0;
  std::set<int> m_seen;
  bool m_isRepeated = false;
  Clock::time_point m_next, m_returned;
  std::optional<Clock::time_point> m_worksSince;
};

/// Owns itself until it is answered.
struct Call : ConfInviteesRequest {
  Call(Activity& calls, int& answers) : calls(calls), answers(answers) {
    number = calls.Next();
    m_meetingNumber = std::to_string(number);
  }
  void OnRequestDone() override {
    ++answers;
    if (m_result == 0) calls.HasWorked(number);
    delete this;
  }
  Activity& calls;
  int& answers;
  int number;
};

/// A channel that the host opens again whenever it has ended.
class Socket : IWebSocketSink {
 public:
  Socket(INVWebServiceAPI& api, std::string url)
      : m_service(*api.GetWebSocketService()), m_url(std::move(url)) {
    api.SetWebSocketServiceSink(this);
  }
  void Work() {
    if (!activity.IsDue()) return;
    if (m_state == kClosed && m_service.Open(m_url, m_id, false)) m_state = kOpening;
    if (m_state == kOpen) m_service.SendText(m_id, std::to_string(activity.Next()));
  }
  Activity activity{"WebSocket"};

 private:
  void OnConnect(const Welm::CStringT&, int32_t result) override {
    m_state = result ? kClosed : kOpen;
  }
  void OnData(const Welm::CStringT&, std::string_view data, int32_t) override {
    activity.HasWorked(std::stoi(std::string(data)));
  }
  void OnClose(const Welm::CStringT&, int32_t) override { m_state = kClosed; }

  enum State { kClosed, kOpening, kOpen };
  IWebSocketService& m_service;
  const std::string m_url;
  Welm::CStringT m_id;
  State m_state = kClosed;
};

class Messages : IMQTTServiceSink {
 public:
  Messages(INVWebServiceAPI& api, std::string url) : m_url(std::move(url)) {
    api.SetMQTTSink(this, "bench", "");
    m_service = api.GetMQTTService();
  }
  void Work() {
    if (!activity.IsDue()) return;
    if (m_state == kClosed && m_service->Connect(m_url, "bench", "")) m_state = kOpening;
    if (m_state == kOpen) {
      m_service->Publish("bench/numbers", "bench", 1, std::to_string(activity.Next()));
    }
  }
  Activity activity{"message channel"};

 private:
  void OnConnAck(int32_t code) override {
    m_state = code ? kClosed : kOpening;
    if (code == 0) m_service->Subscribe({"bench/numbers"});
  }
  void OnSubAck(int32_t, int32_t) override { m_state = kOpen; }
  void OnDisconnected(int32_t) override { m_state = kClosed; }
  void OnMessage(const Welm::CStringT&, bool, std::string_view data,
                 const Welm::CStringT&) override {
    activity.HasWorked(std::stoi(std::string(data)));
  }

  enum State { kClosed, kOpening, kOpen };
  IMQTTService* m_service = nullptr;
  const std::string m_url;
  State m_state = kClosed;
};

/// Of a file that the host wants, however often it has to ask: each time it goes on where it was.
class Download : public INVWebServiceSink {
 public:
  void Work(INVWebServiceAPI& api, const std::string& url, const std::string& path) {
    if (m_isRunning || IsDone()) return;
    Welm::CStringT id;
    m_isRunning = api.DownloadByUrl(url, path, id, {});
    ++times;
  }
  bool IsDone() const { return m_code == 0; }
  int times = 0;

 private:
  void OnDownloadByUrlDone(const Welm::CStringT&, const Welm::CStringT&, int32_t code,
                           const std::vector<Welm::CStringT>&) override {
    m_code = code;
    m_isRunning = false;
  }
  bool m_isRunning = false;
  int32_t m_code = -1;
};

/// What the web server has been asked to do.
class Deeds {
 public:
  ScriptedReply Do(const ReceivedRequest& request) {
    std::lock_guard lock(m_mutex);
    ++m_times[request.Field("mn")];
    Response reply;
    reply.set_result(0);
    return {.body = reply.SerializeAsString()};
  }
  int MostTimes() {
    std::lock_guard lock(m_mutex);
    int most = 0;
    for (const auto& [number, times] : m_times) most = std::max(most, times);
    return most;
  }

 private:
  std::mutex m_mutex;
  std::map<std::string, int> m_times;
};

/// The part that was asked for, as it would come from far away.
ScriptedReply Slowly(ScriptedReply reply) {
  constexpr size_t kPiece = 64 * 1024;
  reply.headers.push_back("Content-Length: " + std::to_string(reply.body.size()));
  reply.then = [body = std::exchange(reply.body, {})](Stream& stream) {
    for (size_t at = 0; at < body.size() && stream.Write(body.substr(at, kPiece)); at += kPiece) {
      if (!stream.Pause(200)) return;
    }
  };
  return reply;
}

void SpendTime(Network& network) {
  Deeds deeds;
  WebService web;
  web.On("/conf/invitees", [&](const ReceivedRequest& request) { return deeds.Do(request); });
  web.On("/socket", [](const ReceivedRequest& request) {
    return AcceptWebSocket(request, [](WebSocketPeer& peer) {
      for (WebSocketFrame frame; peer.Read(frame);) {
        if (frame.opcode == 1) peer.Write({.opcode = 1, .payload = frame.payload});
      }
    });
  });
  const std::string content = Pattern(24 << 20);
  web.On("/file",
         [&](const ReceivedRequest& request) { return Slowly(FileReply(request, content)); });
  MessageBroker broker;

  Download download;
  TempFolder folder;
  ServedModule client(web.Url(), download);
  client.api->SetWebSessionID("session", nullptr, {});
  client.api->SetRunnerFlags(4);
  Activity calls("calls");
  int answers = 0;
  Socket socket(*client.api, "wss" + web.Url("/socket").substr(5));
  Messages messages(*client.api, broker.Url());
  const std::vector<Activity*> all{&calls, &socket.activity, &messages.activity};

  const auto work = [&](Clock::duration longest, const std::function<bool()>& isOver) {
    for (const auto end = Clock::now() + longest; Clock::now() < end && !isOver();) {
      if (calls.IsDue()) client.api->SendTypedRequest(new Call(calls, answers), 1);
      download.Work(*client.api, web.Url("/file"), folder / "file");
      socket.Work();
      messages.Work();
      client.module->Tick();
      std::this_thread::sleep_for(10ms);
    }
  };
  const auto never = [] { return false; };
  work(kUsualTime, never);
  network.Swallow();
  work(kOutage, never);
  network.Return();
  for (Activity* activity : all) activity->NetworkReturns();
  work(kLongest,
       [&] { return download.IsDone() && std::ranges::all_of(all, &Activity::WorksAgain); });
  for (const Activity* activity : all) activity->Tell();
  std::ifstream file(folder / "file", std::ios::binary);
  const std::string loaded((std::istreambuf_iterator<char>(file)), {});
  printf("%-16s  %s; asked for %d time(s)\n", "download",
         loaded == content ? "is whole" : "is BROKEN", download.times);
  printf("the web server did each thing %d time(s) at most\n", deeds.MostTimes());
}

}  // namespace

int main() {
  Network network;
  SpendTime(network);
}
