// Changes of the network, made in a network of the test's own.
#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <cstring>
#include <thread>

#include "network/network_monitor.h"
#include "qWebService/hub.h"
#include "tests/support/desktop_proxies.h"
#include "tests/support/recording_host.h"
#include "tests/support/started_host.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// The machine's loopback interface, as the calling thread alone sees it.
class OwnNetwork {
 public:
  OwnNetwork() : m_socket(unshare(CLONE_NEWNET) ? -1 : socket(AF_INET, SOCK_DGRAM, 0)) {}
  ~OwnNetwork() {
    if (m_socket >= 0) close(m_socket);
  }
  OwnNetwork(const OwnNetwork&) = delete;

  bool SetUp(bool up) {
    ifreq request = Request("lo");
    if (ioctl(m_socket, SIOCGIFFLAGS, &request) != 0) return false;
    request.ifr_flags = short(up ? request.ifr_flags | IFF_UP : request.ifr_flags & ~IFF_UP);
    return ioctl(m_socket, SIOCSIFFLAGS, &request) == 0;
  }
  bool SetAddress(const char* address) {
    ifreq request = Request("lo");
    auto* const ip = reinterpret_cast<sockaddr_in*>(&request.ifr_addr);
    ip->sin_family = AF_INET;
    inet_pton(AF_INET, address, &ip->sin_addr);
    return ioctl(m_socket, SIOCSIFADDR, &request) == 0;
  }

 private:
  static ifreq Request(const char* name) {
    ifreq request{};
    strcpy(request.ifr_name, name);
    return request;
  }
  int m_socket;
};

struct Listener : QuroNetworkMonitor::INetworkEventListener {
  void OnNetworkStateChanged(int32_t state, const Welm::CStringT& text) override {
    heard.push_back(text + " " + std::to_string(state));
  }
  std::vector<std::string> Take() { return std::exchange(heard, {}); }
  std::vector<std::string> heard;
};

struct Monitor : StartedHost {
  /// On a thread, since the network of the others must stay.
  template <class Test>
  static void InOwnNetwork(Test test) {
    bool isAllowed = false;
    std::thread([&] {
      OwnNetwork network;
      NetworkInterfaces interfaces;
      isAllowed = network.SetUp(true) && interfaces.Open();
      if (isAllowed) test(network);
    }).join();
    if (!isAllowed) GTEST_SKIP() << "this machine allows no network of the test's own";
  }
};

TEST_F(Monitor, TellsEveryChangeInItsOrder) {
  InOwnNetwork([](OwnNetwork& network) {
    Listener first, second;
    QuroNetworkMonitor monitor;
    monitor.AddListener(first);
    monitor.AddListener(second);
    monitor.AfterInit();
    monitor.HeartBeat();
    EXPECT_THAT(first.Take(), IsEmpty());

    EXPECT_TRUE(network.SetAddress("10.1.2.3"));
    EXPECT_TRUE(network.SetUp(false));
    EXPECT_TRUE(network.SetUp(true));
    monitor.HeartBeat();
    EXPECT_THAT(first.Take(), ElementsAre("lo 0", "lo 1", "lo 0"));
    EXPECT_EQ(second.heard.size(), 3u);

    EXPECT_TRUE(network.SetUp(true));  // nothing new
    monitor.HeartBeat();
    monitor.BeforeTerm();
    EXPECT_TRUE(network.SetUp(false));
    monitor.HeartBeat();
    EXPECT_EQ(second.heard.size(), 3u);
  });
}

struct DetectionHost : RecordingHost {
  void OnProxyDetectionDone(int32_t state) override { Note("OnProxyDetectionDone", state); }
};

TEST_F(Monitor, HasProxiesDetectedAnewAndSaysWhenThatIsDone) {
  const DesktopProxies desktop;
  InOwnNetwork([](OwnNetwork& network) {
    DetectionHost host;
    CNVWebService hub;
    hub.NotifyAfterInit();
    hub.AddSink(&host);
    const auto tick = [&](int count) {
      for (int i = 0; i < count && host.Notes().empty(); ++i) {
        hub.OnIdle();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
      }
    };
    tick(100);
    EXPECT_THAT(host.TakeNotes(), IsEmpty()) << "that was the first detection";
    EXPECT_TRUE(network.SetAddress("10.1.2.3"));
    tick(10000);
    tick(20);
    EXPECT_THAT(host.TakeNotes(), ElementsAre("OnProxyDetectionDone(0)"));
  });
}

}  // namespace
