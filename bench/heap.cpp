// uses: module_host test_support proto
// What a long day leaves in memory: the heap after many requests whose sessions are renewed now and
// then, and a sign-out, as a share of what it was before them.
#include <malloc.h>
#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>

#include "bench/served_module.h"

namespace {

struct Listener : INVWebServiceSink {
  void OnListMeetingDone(const Welm::CStringT&, int32_t code, const MeetingListResult_s&) override {
    Require(code == 0, "no list");
    ++done;
  }
  void OnLogout(const Welm::CStringT&, int32_t) override { isSignedIn = false; }

  int done = 0;
  bool isSignedIn = false;
};

/// Ends each session after five hundred requests.
class SessionServer {
 public:
  explicit SessionServer(WebService& service) {
    service.On("/user/getqak", [this](const ReceivedRequest&) {
      const std::string name = "session-" + std::to_string(++m_session);
      return ScriptedReply{.body = Welcome(name).SerializeAsString()};
    });
    service.On("/conf/list", [this](const ReceivedRequest& request) {
      constexpr int kNewSessionWanted = 201;
      if (++m_served % 500 == 0) ++m_session;
      const std::string name = "session-" + std::to_string(m_session);
      Response reply;
      const bool isGood = request.Header("Cookie").find(name) != std::string::npos;
      reply.set_result(isGood ? 0 : kNewSessionWanted);
      reply.mutable_meetings()->add_meetings()->set_topic("Plans");
      return ScriptedReply{.body = reply.SerializeAsString()};
    });
    service.On("/logout", ScriptedReply{});
  }

 private:
  std::atomic<int> m_served = 0, m_session = 0;
};

void SpendADay(ServedModule& client, Listener& listener, int requests) {
  constexpr int kAtATime = 50;
  UserRecord_s user;
  user.webToken = "web-token";
  client.api->SetWebSessionID("session-0", &user, {});
  listener.isSignedIn = true;
  listener.done = 0;
  Welm::CStringT id;
  for (int sent = 0; listener.done < requests; client.module->Tick()) {
    for (; sent < requests && sent - listener.done < kAtATime; ++sent) {
      Require(client.api->ListMeeting(1, -1, id, 0, 0, "", ""), "nothing was sent");
    }
  }
  Require(client.api->Logout("", id), "the sign-out was not sent");
  while (listener.isSignedIn) client.module->Tick();
}

double HeapInKB() {
  return double(mallinfo2().uordblks + mallinfo2().hblkhd) / 1024;
}

}  // namespace

int main(int, char** arguments) {
  constexpr int kRequests = 20'000;
  // What threads keep to use again would count as used.
  constexpr char kVariable[] = "GLIBC_TUNABLES", kNothingKept[] = "glibc.malloc.tcache_count=0";
  if (!getenv(kVariable)) {
    setenv(kVariable, kNothingKept, 1);
    execv("/proc/self/exe", arguments);
  }
  const WebServiceProcess web([](WebService& service) { static SessionServer server(service); });
  Listener listener;
  ServedModule client(web.Url(), listener);
  SpendADay(client, listener, 1000);  // what is kept for good is there from now on
  const double before = HeapInKB();
  SpendADay(client, listener, kRequests);
  const double after = HeapInKB();
  printf("heap after %d requests and a sign-out: %.3f of what it was (%.0f and %.0f KB)\n",
         kRequests, after / before, before, after);
}
