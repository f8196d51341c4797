// What areas see of the hub, between a scripted web service and a host that writes down what it
// hears. Link with qWebService.
//
//   struct Polls : ServedHub<PollHost> { PollApi api{core}; };
#pragma once

#include <gmock/gmock.h>

#include <functional>
#include <thread>

#include "qWebService/request_client_side.h"
#include "tests/support/recording_host.h"
#include "tests/support/started_host.h"
#include "tests/support/web_service.h"

template <class Host>
class ServedHub : public StartedHost {
 protected:
  ServedHub() {
    core.services = {&side, &core.session};
    core.sinks.Add(&host);
    core.worker = std::make_unique<Welm::Worker>();
    core.context.m_pAppInstance = &host;
    core.SetWebDomain(web.Url());
    side.AfterInit();
  }
  ~ServedHub() override { side.BeforeTerm(); }

  bool TickUntil(const std::function<bool()>& holds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(2);
    while (!holds()) {
      if (std::chrono::steady_clock::now() > end) return false;
      for (HubService* service : core.services) service->OnIdle(Welm::Time::Now());
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
  }
  /// As soon as there are so many.
  std::vector<std::string> Hear(size_t notes = 1) {
    EXPECT_TRUE(TickUntil([&] { return host.Notes().size() >= notes; }));
    return host.TakeNotes();
  }

  /// Has the replies of these types read as no server would write them.
  void GiveRandomReplies(const std::vector<int32_t>& types) {
    uint32_t random = 1;
    const auto next = [&] { return random = random * 1664525 + 1013904223; };
    for (int i = 0; i < 2000; ++i) {
      NV_webservice::httprequest::HttpReply reply{.status = 200};
      for (uint32_t length = next() >> 26; length; --length) reply.body += char(next() >> 24);
      NV_webservice::httprequest::CHttpRequest request(types[i % types.size()], web.Url(), 1);
      request.SetReply(reply);
      EXPECT_TRUE(core.completions.Call(request, false)) << request.m_type;
    }
  }

  WebService web;
  Host host;
  HubCore core;
  RequestClientSide side{core};
  Welm::CStringT id;
};
