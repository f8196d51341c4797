// An area between a host and a scripted web server: requests leave, replies are read, and time goes
// on with the ticks. Areas derive from it, and add their service:
//
//   struct NotesTest : AreaOnWeb { Notes notes{core}; };
#pragma once

#include <thread>

#include "core/hub_core.h"
#include "qWebService/request_client_side.h"
#include "tests/support/started_host.h"
#include "tests/support/web_service.h"

class AreaOnWeb : public StartedHost {
 protected:
  AreaOnWeb() {
    core.services = {&side, &core.session};
    core.worker = std::make_unique<Welm::Worker>();
    side.AfterInit();
    core.session.SetMemo(kWebSessionMemo, "session1");
  }
  ~AreaOnWeb() override { side.BeforeTerm(); }

  void Tick() {
    for (HubService* service : core.services) service->OnIdle(Welm::Time::Now());
  }
  bool TickUntil(const std::function<bool()>& holds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!holds()) {
      if (std::chrono::steady_clock::now() > end) return false;
      Tick();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
  }
  /// Requests that have left and have no reply yet.
  int CountRunning() {
    int count = 0;
    core.client->VisitRunningRequests([&](auto&) { return ++count < 0; });
    return count;
  }

  WebService web;
  HubCore core;
  RequestClientSide side{core};
};

/// The value of a cookie in a request; empty without it.
inline std::string CookieOf(const ReceivedRequest& request, const std::string& name) {
  const std::string cookies = ";" + request.Header("Cookie");
  const size_t at = cookies.find(";" + name + "=");
  if (at == cookies.npos) return {};
  const size_t begin = at + name.size() + 2;
  return cookies.substr(begin, cookies.find(';', begin) - begin);
}
