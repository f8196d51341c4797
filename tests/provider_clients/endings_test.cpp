// Hosts lose interest, and the module ends, while replies are due.
#include "areas/calendar_mail/providers/exchange/client.h"
#include "areas/calendar_mail/providers/google/client.h"
#include "areas/calendar_mail/providers/graph/client.h"
#include "areas/calendar_mail/providers/notification_service.h"
#include "tests/provider_clients/provider_road.h"

namespace {

struct Listener : IQuroExchangeWebServiceSink,
                  IQuroGoogleWebAPISink,
                  IQuroGraphCalendarSink,
                  IQuroNWSEventsSink {
  using Text = Welm::CStringT;

  void OnFindItem(const Text&, int32_t, const std::vector<CalendarEventItem>&) override { ++calls; }
  void OnListCalendar(const Text&, int32_t, const std::vector<GoogleCalendarEvent>&, const Text&,
                      bool) override {
    ++calls;
  }
  void OnGetItem(const Text&, int32_t, const CalendarEventItem&, const Text&) override { ++calls; }
  void OnGetEvent(const Text&, int32_t, const CalendarEventItem&, const Text&) override { ++calls; }

  int calls = 0;
};

class Endings : public ProviderRoad {
 protected:
  Endings() {
    exchange.Init({.userName = "u", .password = "p", .ewsUrl = web.Url("/ews")}, true);
    graph.SetAccessInfo("t", web.Url(), "");
    core.session.SetMemo(kWebSessionMemo, "key");
    SetSinks(&listener);
  }
  ~Endings() override { side.BeforeTerm(); }

  void SetSinks(Listener* sink) {
    exchange.SetSink(sink);
    google.SetSink(sink);
    graph.SetSink(sink);
    service.SetSink(sink);
  }
  /// One request of each client. Two are typed.
  std::vector<Text> Ask() {
    std::vector<Text> ids(4);
    EXPECT_TRUE(exchange.EWS_FindItem("u@x.org", ids[0], ""));
    EXPECT_TRUE(google.ListCalendar("t", "c", ids[1]));
    EXPECT_TRUE(graph.Graph_GetItem("e", ids[2], "", ""));
    EXPECT_TRUE(service.NWS_GetEvent(ids[3], "e", "", ""));
    return ids;
  }

  Listener listener;
  CQuroExchangeWebService exchange{core};
  CQuroGoogleWebAPI google{core};
  CQuroGraphWebService graph{core};
  CQuroNWSWebService service{core};
};

TEST_F(Endings, OfCalls) {
  web.On("", {.silent = true});
  for (int i = 0; i < 10; ++i) {
    const std::vector<Text> ids = Ask();
    if (i % 2) Tick();
    core.hostClient->CancelRequest(ids[0], 0);
    core.hostClient->CancelRequest(ids[1], 0);
    core.client->CancelTypedRequest(ids[2], 1);
    EXPECT_NE(core.client->CancelTypedRequest(ids[3], 0), nullptr);  // it stays the client's
  }
  TickUntil([&] { return listener.calls >= 10; });
}

TEST_F(Endings, OfTheirHostAndOfTheModule) {
  web.On("", {.body = "{}", .delay_ms = 30});
  for (int i = 0; i < 5; ++i) Ask();
  SetSinks(nullptr);
  TickUntil([&] {
    Tick();
    return web.Requests().size() >= 20;
  });
  for (int i = 0; i < 100; ++i) Tick();
  EXPECT_EQ(listener.calls, 0);

  SetSinks(&listener);
  web.On("", {.silent = true});
  for (int i = 0; i < 5; ++i) Ask();
  Tick();
}

}  // namespace
