// uses: module_host test_support proto
// How long the host's window stands still: in one tick, while many large replies wait to be read;
// and during a user's first sign-in, on a disk that takes its time.
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <thread>

#include "bench/pairs.h"
#include "bench/served_module.h"

namespace {

using std::chrono::milliseconds;

std::atomic<milliseconds> g_syncTime = milliseconds(0);

int SyncSlowly(long call, int file) {
  std::this_thread::sleep_for(g_syncTime.load());
  return int(syscall(call, file));
}

}  // namespace

// These stand in for the whole program's, shared libraries included.
[[gnu::visibility("default")]] int fdatasync(int file) {
  return SyncSlowly(SYS_fdatasync, file);
}
[[gnu::visibility("default")]] int fsync(int file) {
  return SyncSlowly(SYS_fsync, file);
}

namespace {

struct Listener : INVWebServiceSink {
  void OnListMeetingDone(const Welm::CStringT&, int32_t code,
                         const MeetingListResult_s& result) override {
    Require(code == 0 && !result.items.empty(), "no meetings");
    ++lists;
  }
  void OnLoginResult(const LoginResult_s& result) override { isSignedIn = result.result == 0; }

  int lists = 0;
  bool isSignedIn = false;
};

/// Some 67 KB.
Response Meetings() {
  Response reply;
  reply.set_result(0);
  while (reply.ByteSizeLong() < 67'000) {
    auto& meeting = *reply.mutable_meetings()->add_meetings();
    const std::string number = std::to_string(100'000'000 + reply.meetings().meetings_size());
    meeting.set_meetingnumber(std::stoll(number));
    meeting.set_topic("Plans for the week, number " + number);
    meeting.set_id("meeting-" + number);
  }
  return reply;
}

void LongestTick(const WebServiceProcess& web) {
  constexpr int kReplies = 300;
  Listener listener;
  ServedModule client(web.Url(), listener);
  client.api->SetWebSessionID("session", nullptr, {});
  Welm::CStringT id;
  for (int i = 0; i < kReplies; ++i) {
    Require(client.api->ListMeeting(1, -1, id, 0, 0, "", ""), "nothing was sent");
  }
  std::this_thread::sleep_for(std::chrono::seconds(3));  // the host is busy until all have come
  double longest = 0, all = 0;
  while (listener.lists < kReplies) {
    const double tick = SecondsOf([&] { client.module->Tick(); });
    longest = std::max(longest, tick);
    all += tick;
  }
  printf("longest tick, as a share of all that read %d replies: %.3f (%.1f of %.0f ms)\n", kReplies,
         longest / all, longest * 1000, all * 1000);
}

double LongestCallOfSignIn(const WebServiceProcess& web, milliseconds syncTime) {
  g_syncTime = syncTime;
  Listener listener;
  ServedModule client(web.Url(), listener);
  const auto shown = std::chrono::steady_clock::now();  // the user needs a while for his password
  while (std::chrono::steady_clock::now() - shown < milliseconds(500)) client.module->Tick();

  Welm::CStringT id;
  double longest = SecondsOf([&] {
    Require(client.api->LoginQuroWithToken("token", "", id, "", 100), "nothing was sent");
  });
  while (!listener.isSignedIn) {
    longest = std::max(longest, SecondsOf([&] { client.module->Tick(); }));
  }
  return longest;
}

void FirstSignIn(const WebServiceProcess& web) {
  std::vector<double> ratios;
  double slow = 0;
  for (int i = 0; i < 9; ++i) {
    const double quick = LongestCallOfSignIn(web, milliseconds(0));
    slow = LongestCallOfSignIn(web, milliseconds(20));
    ratios.push_back(slow / quick);
  }
  std::ranges::sort(ratios);
  printf(
      "longest call of a first sign-in, when a sync takes 20 ms and when it takes none: %.2f "
      "(%.1f ms)\n",
      ratios[ratios.size() / 2], slow * 1000);
}

}  // namespace

int main() {
  const WebServiceProcess web([](WebService& service) {
    service.On("/login", {.body = Welcome("session").SerializeAsString()});
    service.On("/conf/list", {.body = Meetings().SerializeAsString()});
  });
  LongestTick(web);
  FirstSignIn(web);
}
