// Changes of the network, made in a network of the test's own.
#include <arpa/inet.h>
#include <fcntl.h>
#include <gmock/gmock.h>
#include <linux/if_tun.h>
#include <linux/sockios.h>
#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <cstring>
#include <thread>

#include "qWebService/hub.h"
#include "qWebService/network_monitor.h"
#include "tests/support/desktop_proxies.h"
#include "tests/support/recording_host.h"
#include "tests/support/started_host.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// What the calling thread alone sees: a loopback interface, and more when it is made.
class OwnNetwork {
 public:
  OwnNetwork() : m_socket(unshare(CLONE_NEWNET) ? -1 : socket(AF_INET, SOCK_DGRAM, 0)) {}
  ~OwnNetwork() {
    if (m_socket >= 0) close(m_socket);
  }
  OwnNetwork(const OwnNetwork&) = delete;

  bool SetUp(bool up, const char* interface = "lo") {
    ifreq request = Request(interface);
    if (ioctl(m_socket, SIOCGIFFLAGS, &request) != 0) return false;
    request.ifr_flags = short(up ? request.ifr_flags | IFF_UP : request.ifr_flags & ~IFF_UP);
    return ioctl(m_socket, SIOCSIFFLAGS, &request) == 0;
  }
  bool SetAddress(const char* address, const char* interface = "lo") {
    ifreq request = Request(interface);
    auto* const ip = reinterpret_cast<sockaddr_in*>(&request.ifr_addr);
    ip->sin_family = AF_INET;
    inet_pton(AF_INET, address, &ip->sin_addr);
    return ioctl(m_socket, SIOCSIFADDR, &request) == 0;
  }

  /// An interface for as long as the result is open; negative where there can't be any.
  static int MakeInterface(const char* name) {
    const int device = open("/dev/net/tun", O_RDWR | O_CLOEXEC);
    ifreq request = Request(name);
    request.ifr_flags = IFF_TAP | IFF_NO_PI;
    if (device < 0 || ioctl(device, TUNSETIFF, &request) == 0) return device;
    close(device);
    return -1;
  }
  bool MakeBridge(const char* name) { return ioctl(m_socket, SIOCBRADDBR, name) == 0; }
  /// SIOCBRADDIF or SIOCBRDELIF.
  bool ChangeBridge(const char* name, unsigned long change, const char* interface) {
    ifreq request = Request(name);
    request.ifr_ifindex = int(if_nametoindex(interface));
    return ioctl(m_socket, change, &request) == 0;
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

    EXPECT_TRUE(network.SetAddress("169.254.1.2"));  // of a machine that found no network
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

TEST_F(Monitor, KnowsTheEndOfALongStory) {
  InOwnNetwork([](OwnNetwork& network) {
    NetworkInterfaces interfaces;
    EXPECT_TRUE(interfaces.Open());
    for (int i = 0; i < 5000; ++i) {  // more than the kernel keeps for a listener
      EXPECT_TRUE(network.SetAddress(i % 2 ? "10.1.2.3" : "10.1.2.4"));
    }
    EXPECT_TRUE(network.SetAddress("127.0.0.1"));
    auto changes = interfaces.TakeChanges();
    EXPECT_TRUE(changes.empty() || !changes.back().isUp);
    EXPECT_TRUE(network.SetAddress("10.1.2.3"));
    changes = interfaces.TakeChanges();
    ASSERT_FALSE(changes.empty());
    EXPECT_TRUE(changes.back().isUp);
  });
}

TEST_F(Monitor, KeepsAnInterfaceThatLeavesABridge) {
  InOwnNetwork([](OwnNetwork& network) {
    const int interface = OwnNetwork::MakeInterface("t0");
    if (interface < 0 || !network.MakeBridge("b0")) GTEST_SKIP() << "no bridges here";
    EXPECT_TRUE(network.SetUp(true, "t0"));
    EXPECT_TRUE(network.SetAddress("10.1.2.3", "t0"));
    EXPECT_TRUE(network.ChangeBridge("b0", SIOCBRADDIF, "t0"));
    NetworkInterfaces interfaces;
    EXPECT_TRUE(interfaces.Open());
    EXPECT_TRUE(network.ChangeBridge("b0", SIOCBRDELIF, "t0"));
    EXPECT_THAT(interfaces.TakeChanges(), IsEmpty());
    close(interface);
    const auto changes = interfaces.TakeChanges();
    ASSERT_EQ(changes.size(), 1u);
    EXPECT_FALSE(changes[0].isUp);
  });
}

struct DetectionHost : RecordingHost {
  void OnProxyDetectionDone(int32_t state) override { Note("OnProxyDetectionDone", state); }
};

TEST_F(Monitor, HasProxiesDetectedAnewAndSaysWhenThatIsDone) {
  DesktopProxies desktop;
  InOwnNetwork([&](OwnNetwork& network) {
    struct : CNVWebService {
      using HubCore::client;
    } hub;
    DetectionHost host;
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
    desktop.SetServer("http", "p.example", 8080);
    desktop.SetMode("manual");
    EXPECT_TRUE(network.SetAddress("10.1.2.3"));
    tick(60000);
    EXPECT_TRUE(hub.client->GetProxyManager().HasProxyConfig());
    EXPECT_THAT(host.TakeNotes(), ElementsAre("OnProxyDetectionDone(0)"));
    tick(20);
    EXPECT_THAT(host.TakeNotes(), IsEmpty());
  });
}

}  // namespace
