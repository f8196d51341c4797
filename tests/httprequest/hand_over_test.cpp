// Which requests the transfer library gets, and what becomes of its reports.
#include <curl/curl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "httprequest/curl_request.h"
#include "platform/files.h"
#include "platform/host.h"
#include "platform/stores.h"
#include "tests/httprequest/engine.h"
#include "tests/support/scripted_proxy.h"
#include "tests/support/temp_folder.h"
#include "tests/support/web_service.h"

namespace {

/// Takes every transfer, and ends it when the test says how.
class Library : public commuter::ITransferLibrary {
 public:
  int32_t create_session(commuter::commuter_sink_t* sink, void*,
                         const commuter::commuter_session_params& params,
                         CHttpRequest* request) override {
    if (refuses) return -2;
    taken.push_back({sink, params, request});
    return 0;
  }
  void SetLimit(int32_t kind, int32_t value) override { limits.push_back({kind, value}); }
  void CancelRequest(const Welm::CStringT&, int32_t code) override {
    for (const Session& session : std::exchange(taken, {})) {
      session.sink->on_session_cancelled(&base, code, session.request);
      session.sink->on_cancel_finished(&base, code, session.request);
    }
  }
  void drain() override {
    if (!ends) return;
    for (const Session& session : std::exchange(taken, {})) {
      session.sink->on_session_ended(&base, *ends, session.request);
      session.sink->on_session_finished(&base, *ends, session.request);
    }
  }
  void Shutdown() override { isShutDown = true; }

  struct Session {
    commuter::commuter_sink_t* sink;
    commuter::commuter_session_params params;
    CHttpRequest* request;
  };
  std::vector<Session> taken;
  std::vector<std::pair<int32_t, int32_t>> limits;
  std::optional<int32_t> ends;
  bool refuses = false;
  bool isShutDown = false;
  commuter::commuter_session_base base;
};

constexpr uint32_t kLargeTransfers = 4;

struct HandOverTest : testing::Test {
  HandOverTest() { Welm::StartHost({.dataFolder = folder / "data"}); }
  ~HandOverTest() override { Welm::StartHost({}); }

  TempFolder folder;
  Library library;
  Engine engine{nullptr, &library};
  WebService web;
};

TEST_F(HandOverTest, TypeModeAndOptionsDecide) {
  const struct {
    int32_t type;
    uint32_t flags;  // of the runner; 1 stands for: as after its making
    bool keepPartial;
    bool forced;
    int32_t typedId;
    int32_t taken;  // flags of the session, or -1
  } cases[] = {
      {96, 1, true, false, 0, 0x20},
      {96, 1, false, false, 0, -1},
      {96, 1, false, true, 0, 0},
      {81, 1, false, false, 0, -1},
      {81, kLargeTransfers, false, false, 0, 0},
      {82, kLargeTransfers, true, false, 0, 0},
      {82, kLargeTransfers, false, false, 0, -1},
      {7, kLargeTransfers, true, true, 0, 0},
      {7, kLargeTransfers, true, false, 0, -1},
      {888, kLargeTransfers, false, false, 12012, 0x20},
      {888, kLargeTransfers, false, false, 12013, -1},
      {96, 0, true, true, 0, -1},
      {317, 0, false, false, 0, 0},
  };
  for (const auto& each : cases) {
    Library taker;
    CHttpRequest request(each.type, web.Url("/x"), folder / "target", 1);
    Engine own(nullptr, &taker);
    if (each.flags != 1) own.runner->SetFlags(each.flags);
    request.EnableGzip({.keepPartialFile = each.keepPartial});
    request.SetTypedRequestId(each.typedId);
    own.runner->AddRequest(&request, 1, each.forced);
    const int32_t download = 0x40;
    const int32_t taken = taker.taken.empty() ? -1 : taker.taken[0].params.flags - download;
    EXPECT_EQ(taken, each.taken) << each.type << " " << each.flags;
    EXPECT_TRUE(each.type != 317 || taker.taken.at(0).params.keyText.empty());
  }
}

TEST_F(HandOverTest, TheRequestSaysWhatKindOfTransferItIs) {
  using Params = commuter::commuter_session_params;
  engine.runner->SetFlags(kLargeTransfers);
  CHttpRequest range(317, web.Url("/x"), "", 0), upload(81, web.Url("/x"), kPost),
      two(81, web.Url("/x"), kPost);
  range.SetDownloadRange(10, 20);
  upload.AddFormFile("source", "/tmp/a", "text/plain");
  two.AddFormFile("source", "/tmp/a", "text/plain");
  two.AddFormFile("source", "/tmp/b", "text/plain");
  for (CHttpRequest* request : {&range, &upload, &two}) engine.runner->AddRequest(request, 1);

  ASSERT_EQ(library.taken.size(), 3u);
  const Params& first = library.taken[0].params;
  EXPECT_EQ(first.kind, Params::kDownload);
  EXPECT_EQ(first.flags, 0x460);
  EXPECT_EQ(first.rangeLength, 20);
  EXPECT_EQ(library.taken[1].params.kind, Params::kUpload);
  EXPECT_EQ(library.taken[1].params.localPath, "/tmp/a");
  EXPECT_EQ(library.taken[2].params.kind, Params::kAsConfigured);
  EXPECT_EQ(library.taken[2].params.flags, 0x80);
}

TEST_F(HandOverTest, ResultsOfTheLibraryBecomeThoseOfTheRequest) {
  const std::pair<int32_t, int32_t> codes[] = {{0, 0}, {28, 28}, {-12, 23}, {-10, 26}, {-5, 2}};
  for (const auto& [code, curlCode] : codes) {
    CHttpRequest request(96, web.Url("/x"), folder / "target", 1);
    request.EnableGzip({.keepPartialFile = 1});
    library.ends = code;
    ASSERT_TRUE(engine.Run(request));
    EXPECT_EQ(request.GetCurlCode(), curlCode);
    EXPECT_EQ(request.IsDownloadComplete(), code == 0);
  }
  CHttpRequest cancelled(96, web.Url("/x"), folder / "target", 1);
  cancelled.EnableGzip({.keepPartialFile = 1});
  library.ends.reset();
  engine.runner->AddRequest(&cancelled, 1);
  engine.runner->CancelRequest(cancelled.GetRequestID(), 6);
  engine.runner->HeartBeat();
  EXPECT_EQ(engine.finished.back(), &cancelled);
  EXPECT_EQ(cancelled.GetCloseReason(), 6);
  EXPECT_EQ(cancelled.GetHttpStatus(), 0);
  engine.runner.reset();
  EXPECT_TRUE(library.isShutDown) << "requests may be deleted now";
}

TEST_F(HandOverTest, ACancelAlsoReachesTransfersThatStayAsTheyAre) {
  engine.runner->SetFlags(kLargeTransfers);
  CHttpRequest two(81, web.Url("/x"), kPost);
  for (const char* path : {"/tmp/a", "/tmp/b"}) two.AddFormFile("source", path, "text/plain");
  ASSERT_TRUE(engine.runner->AddRequest(&two, 1));
  ASSERT_EQ(library.taken.at(0).params.kind, commuter::commuter_session_params::kAsConfigured);
  engine.runner->CancelRequest(&two, 6);
  EXPECT_TRUE(engine.TickUntil([&] { return !engine.finished.empty(); }));
  EXPECT_EQ(two.GetCloseReason(), 6);
}

TEST_F(HandOverTest, AWholeDownloadGetsItsNameFromTheEngine) {
  CHttpRequest request(96, web.Url("/x"), folder / "target", 1);
  request.EnableGzip({.keepPartialFile = 1, .sha256 = 1});
  ASSERT_TRUE(engine.runner->AddRequest(&request, 1));
  ASSERT_TRUE(Welm::ReplaceFile(folder / "grown", "hello"));
  EXPECT_TRUE(library.taken.at(0).params.onWhole(folder / "grown"));
  library.ends = 0;
  ASSERT_TRUE(engine.TickUntil([&] { return !engine.finished.empty(); }));
  std::string text;
  EXPECT_TRUE(Welm::ReadFile(folder / "target", text));
  EXPECT_EQ(text, "hello");
  EXPECT_EQ(request.GetDownloadSha256().size(), 64u);
}

TEST_F(HandOverTest, TheEngineTakesOverWhatTheLibraryCannotDo) {
  web.On("/x", {.body = "hello"});
  library.ends = commuter::kLeftToEngine;
  CHttpRequest request(96, web.Url("/x"), folder / "target", 1);
  request.EnableGzip({.keepPartialFile = 1});
  ASSERT_TRUE(engine.Run(request));
  EXPECT_TRUE(request.IsDownloadComplete());
}

/// Finds out after a while that there is no proxy.
struct SlowDetection : NoProxies {
  ProxyRoute GetRoute(const Welm::CStringT&, std::vector<ProxyInfo>&) override {
    return --questions < 0 ? kNoProxy : kRouteComesLater;
  }
  int questions = 2;
};

TEST_F(HandOverTest, NothingLeavesBeforeTheWayIsKnown) {
  SlowDetection proxies;
  Engine own(&proxies, &library);
  CHttpRequest request(96, web.Url("/x"), folder / "target", 1);
  request.EnableGzip({.keepPartialFile = 1});
  ASSERT_TRUE(own.runner->AddRequest(&request, 1));
  commuter::commuter_sink_t& sink = *library.taken.at(0).sink;
  for (const int32_t answer : {sink.kAskAgain, sink.kAskAgain, sink.kRetryNow}) {
    EXPECT_EQ(sink.on_session_starting(&library.base, &request), answer);
  }
}

/// Knows a newer login than the one that was refused.
struct RenewedLogin : NoProxies {
  explicit RenewedLogin(int port) : proxy{kHttpProxy, "127.0.0.1", port, "ann", "old"} {}
  ProxyRoute GetRoute(const Welm::CStringT&, std::vector<ProxyInfo>& proxies) override {
    proxies = {proxy};
    return kProxiesFound;
  }
  int32_t ProxyAuthFailed(const Welm::CStringT&, int32_t, const Welm::CStringT&,
                          const Welm::CStringT&) override {
    return 1;
  }
  const ProxyInfo proxy;
};

TEST_F(HandOverTest, ANewerProxyLoginReleasesTheTransfersThatWait) {
  ScriptedProxy proxy({.login = "ann:right"});
  RenewedLogin logins(proxy.Port());
  Engine own(&logins, &library);
  CHttpRequest request(96, web.Url("/x"), folder / "target", 1);
  request.EnableGzip({.keepPartialFile = 1});
  ASSERT_TRUE(own.runner->AddRequest(&request, 1));

  commuter::commuter_sink_t& sink = *library.taken.at(0).sink;
  int32_t decision = sink.kRetryNow;
  while (decision == sink.kRetryNow) {
    ASSERT_EQ(sink.on_session_starting(&library.base, &request), sink.kRetryNow);
    const CURLcode code = curl_easy_perform(request.Transfer().Handle());
    decision = sink.decide_on_failure(&library.base, code, &request);
  }
  EXPECT_EQ(decision, sink.kWaitForProxyLogin);
  own.runner->HeartBeat();
  EXPECT_THAT(library.limits, testing::ElementsAre(testing::Pair(1, 1)));
}

TEST_F(HandOverTest, TheEnginePerformsWhatTheLibraryRefuses) {
  web.On("/x", {.body = "hello"});
  library.refuses = true;
  CHttpRequest request(96, web.Url("/x"), folder / "target", 1);
  request.EnableGzip({.keepPartialFile = 1});
  ASSERT_TRUE(engine.Run(request));
  std::string text;
  EXPECT_TRUE(Welm::ReadFile(folder / "target", text));
  EXPECT_EQ(text, "hello");
}

TEST_F(HandOverTest, TheKeyIsKeptAndNeverInTheClear) {
  Welm::CStringT keys[2];
  for (Welm::CStringT& key : keys) {
    TransferKey again;  // as after a restart
    key = again.Get();
  }
  EXPECT_EQ(keys[0].size(), 32u);
  EXPECT_EQ(keys[0], keys[1]);
  const auto stored = Welm::GetQuroAppPropDataApi()->Read("com.quro.commuter.enc.key");
  EXPECT_EQ(stored.find(keys[0]), stored.npos);

  Welm::GetQuroAppPropDataApi()->Write("com.quro.commuter.enc.key", "an old clear key");
  EXPECT_EQ(TransferKey().Get(), "an old clear key");
}

TEST_F(HandOverTest, AKeyThatCannotBeDecryptedIsReplaced) {
  TransferKey().Get();
  ASSERT_TRUE(std::filesystem::remove(std::string(folder / "data/stored-text.key")));
  const Welm::CStringT key = TransferKey().Get();
  EXPECT_EQ(key.size(), 32u);
  EXPECT_EQ(TransferKey().Get(), key);
  const auto stored = Welm::GetQuroAppPropDataApi()->Read("com.quro.commuter.enc.key");
  EXPECT_EQ(stored.find(key), stored.npos) << "it would stand in the clear";
}

}  // namespace
