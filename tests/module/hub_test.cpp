#include "qWebService/hub.h"

#include <gtest/gtest.h>

#include "core/sink_list.h"
#include "tests/support/recording_host.h"
#include "tests/support/test_clock.h"

namespace {

/// A face as an area writes it, over nothing but the hub's core.
struct IExampleAPI {
  virtual ~IExampleAPI() = default;
  virtual int CountSinks() = 0;
};
class ExampleApi : public virtual IExampleAPI {
 public:
  explicit ExampleApi(HubCore& core) : m_core(core) {}
  int CountSinks() override {
    int count = 0;
    m_core.sinks.ForEach([&](INVWebServiceSink&) { ++count; });
    return count;
  }

 private:
  HubCore& m_core;
};

struct ExampleService : HubService {
  ExampleService(std::string name, std::string& seen, TestClock& clock)
      : m_name(std::move(name)), m_seen(seen), m_clock(clock) {}
  void AfterInit() override { m_seen += "+" + m_name; }
  void BeforeTerm() override { m_seen += "-" + m_name; }
  void OnIdle(Welm::Time now) override {
    m_seen += m_name;
    EXPECT_EQ(now, Welm::Time::Now()) << "what the last one has noted would seem to lie ahead";
    m_clock.Advance(Welm::TimeDelta::FromMilliseconds(1));
  }
  void NetworkChanged(bool up) override { m_seen += up ? "^" : "v"; }

  std::string m_name;
  std::string& m_seen;
  TestClock& m_clock;
};

class ExampleHub : public CNVWebService, public ExampleApi {
 public:
  explicit ExampleHub(std::string& seen)
      : ExampleApi(static_cast<HubCore&>(*this)),
        m_first("a", seen, m_clock),
        m_second("b", seen, m_clock) {
    services.push_back(&m_first);
    services.push_back(&m_second);
  }
  ~ExampleHub() override { NotifyBeforeTerm(); }

  TestClock m_clock;
  ExampleService m_first, m_second;
};

}  // namespace

TEST(Hub, JoinsFacesAndDrivesServicesInOrder) {
  std::string seen;
  {
    ExampleHub hub(seen);
    RecordingHost sink;
    hub.AddSink(&sink);
    hub.AddSink(&sink);
    hub.AddSink(nullptr);
    EXPECT_EQ(static_cast<IExampleAPI&>(hub).CountSinks(), 1);

    hub.NotifyAfterInit();
    hub.NotifyAfterInit();
    hub.OnIdle();
    EXPECT_FALSE(hub.NotifyNetworkStateChanged(3, 0));
    EXPECT_TRUE(hub.NotifyNetworkStateChanged(0, 0));
    hub.NotifyBeforeTerm();
    EXPECT_EQ(hub.CountSinks(), 0);
  }
  EXPECT_EQ(seen, "+a+babvv^^-b-a");
}

TEST(SinkList, MayChangeWhileItIsWalked) {
  struct Sink {
    std::function<void()> onCall;
    void Call(int) { onCall(); }
  };
  SinkList<Sink> sinks;
  std::string seen;
  Sink a, b, c, late;
  a.onCall = [&] {
    seen += "a";
    sinks.Remove(&a);
    sinks.Remove(&b);
    sinks.Add(&late);
  };
  b.onCall = [&] { seen += "b"; };
  c.onCall = [&] { seen += "c"; };
  late.onCall = [&] { seen += "late"; };
  for (Sink* sink : {&a, &b, &c}) sinks.Add(sink);
  sinks.Notify(&Sink::Call, 1);
  EXPECT_EQ(seen, "ac");
  sinks.Notify(&Sink::Call, 1);
  EXPECT_EQ(seen, "acclate");
}
