// Name servers that take their time.
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <netdb.h>

#include <cstring>
#include <semaphore>

#include "tests/httprequest/engine.h"
#include "tests/support/web_service.h"

namespace {

std::binary_semaphore g_answer(0);
std::atomic<int> g_asked = 0;

}  // namespace

/// Takes the place of the system's for the whole program: one host is never found before the test
/// wants it.
extern "C" __attribute__((visibility("default"))) int getaddrinfo(const char* host,
                                                                  const char* service,
                                                                  const addrinfo* hints,
                                                                  addrinfo** result) {
  if (host && strcmp(host, "slow.example") == 0) {
    ++g_asked;
    g_answer.acquire();
    return EAI_NONAME;
  }
  static const auto system =
      reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  return system(host, service, hints, result);
}

namespace {

TEST(SlowNames, HoldUpNobodyElse) {
  WebService web;
  web.On("/a", {.body = "hello"});
  CHttpRequest slow(7, "https://slow.example/a", kGet), other(7, web.Url("/a"), kGet);
  Engine engine;
  engine.runner->AddRequest(&slow, 1);
  ASSERT_TRUE(engine.TickUntil([&] { return g_asked == 1; }));

  engine.runner->CancelRequest(&slow, 1);
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 1; }));
  ASSERT_TRUE(engine.Run(other));
  EXPECT_EQ(other.GetHttpStatus(), 200);
  g_answer.release();
}

}  // namespace
