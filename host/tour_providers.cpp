#include <cstdio>

#include "calendar_mail/providers/provider_clients.h"
#include "host/tour.h"

namespace {

/// Counts what it hears of; -1 until then.
struct Counter : IQuroExchangeWebServiceSink,
                 IQuroGoogleWebAPISink,
                 IQuroGraphCalendarSink,
                 IQuroGraphContactsSink {
  using Text = Welm::CStringT;
  using Events = std::vector<CalendarEventItem>;

  void OnFindItem(const Text&, int32_t code, const Events& items) override {
    exchange = Count(code, items.size());
  }
  void OnListCalendar(const Text&, int32_t code, const std::vector<GoogleCalendarEvent>& events,
                      const Text&, bool) override {
    google = Count(code, events.size());
  }
  void OnListItems(const Text&, int32_t code, const Events& events) override {
    microsoft = Count(code, events.size());
  }
  void OnAllContactsPage(const Text&, int32_t code, const ThirdPartyContactList& list,
                         const Text&) override {
    contacts = Count(code, list.m_contacts.size());
  }

  static int Count(int32_t code, size_t count) {
    Require(code == 0, "a provider has refused, code " + std::to_string(code));
    return int(count);
  }
  bool HasAll() const { return exchange >= 0 && google >= 0 && microsoft >= 0 && contacts >= 0; }

  int exchange = -1, google = -1, microsoft = -1, contacts = -1;
};

}  // namespace

void ShowProviders(Tour& tour) {
  if (tour.service.empty()) {
    printf("providers  need a service\n");
    return;
  }
  Counter heard;
  auto& exchange = *tour.api.SetExchangeSink(&heard);
  auto& google = *tour.api.SetGoogleSink(&heard);
  auto& graph = *tour.api.SetGraphSink(&heard);
  tour.api.SetGraphSink2(&heard);
  const AtEnd leave{[&] {
    tour.api.SetExchangeSink(nullptr);
    tour.api.SetGoogleSink(nullptr);
    tour.api.SetGraphSink(nullptr);
    tour.api.SetGraphSink2(nullptr);
  }};
  exchange.Init({.userName = "ann@example.org",
                 .ewsUrl = tour.service + "/ews",
                 .accessToken = "example-token"},
                true);
  graph.SetAccessInfo("example-token", tour.service, "");

  Welm::CStringT id;
  const bool areSent = exchange.EWS_FindItem("ann@example.org", id, "") &&
                       google.ListCalendar("example-token", "ann@example.org", id) &&
                       graph.Graph_ListItems({}, {}, "", "", false) &&
                       graph.Graph_RetrieveAllContacts(id, "", "");
  Require(areSent && tour.module.TickUntil([&] { return heard.HasAll(); }),
          "not all providers have answered");
  printf("providers  Exchange %d meetings, Google %d, Microsoft %d; %d contacts\n", heard.exchange,
         heard.google, heard.microsoft, heard.contacts);
}
