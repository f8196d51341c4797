// The clients of other providers with a scripted server, and what their host hears.
#pragma once

#include <sstream>

#include "calendar_mail/providers/contacts.h"
#include "tests/support/road.h"
#include "tests/support/test_clock.h"
#include "tests/support/web_service.h"

class ProviderRoad : public Road {
 protected:
  using Text = Welm::CStringT;

  ProviderRoad() {
    const std::string host = "127.0.0.1:" + std::to_string(web.Port());
    Welm::SetDeploymentForTesting(R"({"hosts": {"web": ")" + host + R"(", "google_apis": ")" +
                                  host + R"(", "google_people": ")" + host +
                                  R"(", "graph_batch": ")" + host + R"("}})");
    core.context.SetWebServer(web.Url());
  }

  /// One line for each call of a sink, such as "OnGetItem 0 Plan".
  template <class... Values>
  void Note(const char* call, const Values&... values) {
    std::ostringstream line;
    line.imbue(std::locale::classic());
    line << call;
    ((line << ' ' << values), ...);
    notes.push_back(line.str());
  }
  std::vector<std::string> Heard(size_t calls = 1) {
    TickUntil([&] { return notes.size() >= calls; });
    return std::exchange(notes, {});
  }

  /// What the server was asked since the last time.
  std::vector<std::string> Asked() {
    std::vector<std::string> asked;
    const auto all = web.Requests();
    for (; m_seen < all.size(); ++m_seen) asked.push_back(Arrived(all[m_seen]));
    return asked;
  }

  /// Lets the request under way leave at once, and tells how many milliseconds it was held back.
  /// -1: there is none.
  int32_t PassDelay(TestClock& clock) {
    int32_t delay = -1;
    core.client->VisitRunningRequests([&](const Completions::CHttpRequest& request) {
      delay = request.GetDelay();
      if (request.IsDelayed()) clock.Advance(Welm::TimeDelta::FromMilliseconds(delay));
      return true;
    });
    return delay;
  }

  WebService web;
  std::vector<std::string> notes;
  Text id;

 private:
  size_t m_seen = 0;
};

/// "13:5 16:7", the types before the numbers.
inline std::string PhonesOf(const ThirdPartyContact& contact) {
  std::string text;
  for (const auto& [type, number] : contact.m_phones) {
    text += (text.empty() ? "" : " ") + std::to_string(type) + ":" + number;
  }
  for (const auto& [name, number] : contact.m_otherPhones) {
    text += (text.empty() ? "" : " ") + name + ":" + number;
  }
  return text;
}
