// Large downloads against servers of all kinds.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "commuter/context.h"
#include "commuter/state_file.h"
#include "httprequest/buffer_sink.h"
#include "httprequest/curl_request.h"
#include "httprequest/doubtful_connections.h"
#include "tests/commuter/transfer_fixture.h"
#include "tests/support/bad_disk.h"
#include "tests/support/test_clock.h"

namespace {

using testing::ElementsAre;

struct DownloadTest : TransferTest {
  std::vector<std::string> Ranges() const {
    std::vector<std::string> ranges;
    for (const auto& request : web.Requests()) ranges.push_back(request.Header("Range"));
    return ranges;
  }

  /// The server falls silent after it.
  ScriptedReply Beginning(const ReceivedRequest& request) const {
    ScriptedReply reply = FileReply(request, file);
    reply.body.resize(200'000);
    reply.headers.push_back("Content-Length: 4194304");
    reply.then = [](Stream& stream) { stream.Pause(-1); };
    return reply;
  }

  const std::string target = folder / "file.bin", state = folder / ".file.bin.qmfragcfg";
  const std::string file = Pattern(10'000'000);
};

TEST_F(DownloadTest, TwoStreamsShareALargeFile) {
  web.On("/x", [&](const ReceivedRequest& request) { return FileReply(request, file); });
  TransferRun run;
  const auto request = Download(web.Url("/x"), target);
  ASSERT_TRUE(run.engine.Run(*request));
  EXPECT_TRUE(request->IsDownloadComplete());
  EXPECT_EQ(request->GetHttpStatus(), 200);
  EXPECT_EQ(request->GetTransferStats().downloadSize, file.size());
  EXPECT_TRUE(BytesOf(target) == file);
  EXPECT_TRUE(IsAlone(target));
  EXPECT_THAT(Ranges(), testing::UnorderedElementsAre("bytes=0-4194303", "bytes=5001216-9999999",
                                                      "bytes=4194304-5001215"));
  std::set<int> connections;
  for (const auto& each : web.Requests()) connections.insert(each.connection);
  EXPECT_EQ(connections.size(), 2u);
}

TEST_F(DownloadTest, ServersMayHaveForeignLettersInTheirNames) {
  web.On("/x", [&](const ReceivedRequest& request) { return FileReply(request, file); });
  TransferRun run;
  const std::string port = std::to_string(web.Port());
  const auto request = Download("http://b\u00FCcher.example:" + port + "/x", target);
  request->AddResolveEntry("xn--bcher-kva.example:" + port + ":127.0.0.1");
  ASSERT_TRUE(run.engine.Run(*request));
  EXPECT_TRUE(request->IsDownloadComplete());
}

/// They are looked for without end.
struct ProxiesToCome : NoProxies {
  ProxyRoute GetRoute(const Welm::CStringT&, std::vector<ProxyInfo>&) override {
    return kDetectionRunning;
  }
};

TEST_F(DownloadTest, DoesNotWaitForProxiesWhenTheServerAnswers) {
  web.On("/x", [&](const ReceivedRequest& request) { return FileReply(request, file); });
  ProxiesToCome proxies;
  TransferRun run(&proxies);
  const auto request = Download(web.Url("/x"), target);
  ASSERT_TRUE(run.engine.Run(*request));
  EXPECT_TRUE(request->IsDownloadComplete());
}

TEST_F(DownloadTest, EveryKindOfServerGivesTheWholeFile) {
  static std::atomic<int> count = 0;
  const auto plain = [&](const ReceivedRequest&) { return ScriptedReply{.body = file}; };
  const std::tuple<const char*, std::string, WebService::Answer> cases[] = {
      {"no ranges", file, plain},
      {"a size that isn't told", "hello",
       [](const ReceivedRequest&) {
         return ScriptedReply{.headers = {"Transfer-Encoding: chunked"},
                              .body = "5\r\nhello\r\n0\r\n\r\n"};
       }},
      {"nothing that names the version", file,
       [&](const ReceivedRequest& request) { return FileReply(request, file, ""); }},
      {"another name for the version each time", file,
       [&](const ReceivedRequest& request) {
         return FileReply(request, file, std::to_string(++count));
       }},
      {"an empty file", "", [](const ReceivedRequest& request) { return FileReply(request, ""); }},
      {"other ranges than those that were asked for", file,
       [&](const ReceivedRequest& request) {
         ReceivedRequest other = request;
         if (request.Header("Range").ends_with("-9999999")) other.headers = {"Range: bytes=7-99"};
         return FileReply(other, file);
       }},
  };
  for (const auto& [name, expected, answer] : cases) {
    web.On("/x", answer);
    TransferRun run;
    const auto request = Download(web.Url("/x"), target);
    ASSERT_TRUE(run.engine.Run(*request)) << name;
    EXPECT_TRUE(request->IsDownloadComplete()) << name;
    EXPECT_TRUE(BytesOf(target) == expected) << name;
    EXPECT_TRUE(IsAlone(target)) << name;
  }
}

TEST_F(DownloadTest, TheLongestNameIsLongEnough) {
  web.On("/x", [&](const ReceivedRequest& request) { return FileReply(request, file); });
  std::string name;
  while (name.size() < 255) name += "报";
  for (const bool isLarge : {true, false}) {
    TransferRun run;
    if (!isLarge) run.engine.runner->SetFlags(0);
    const auto request = Download(web.Url("/x"), folder / name);
    ASSERT_TRUE(run.engine.Run(*request));
    EXPECT_TRUE(request->IsDownloadComplete());
    EXPECT_TRUE(BytesOf(folder / name) == file);
    EXPECT_TRUE(IsAlone(folder / name));
  }
}

TEST_F(DownloadTest, ABrokenConnectionGoesOnWhereItStopped) {
  web.On("/x", [&](const ReceivedRequest& request) {
    ScriptedReply reply = FileReply(request, file);
    if (request.Header("Range") == "bytes=0-4194303") reply.break_after = 1'000'000;
    return reply;
  });
  TransferRun run;
  const auto request = Download(web.Url("/x"), target);
  ASSERT_TRUE(run.engine.Run(*request));
  EXPECT_TRUE(BytesOf(target) == file);
  EXPECT_THAT(Ranges(), testing::Contains("bytes=1000000-5001215"));
}

TEST_F(DownloadTest, AnotherRunGoesOnOnlyWithWhatIsSurelyTheSame) {
  const std::string key = UseKnownTransferKey();
  web.On("/x", [&](const ReceivedRequest& request) { return FileReply(request, file); });
  const struct {
    const char* name;
    std::string data, tag, first;
  } cases[] = {
      {"the same", file.substr(0, 131'072), "\"v1-etag\"", "bytes=131072-4325375"},
      {"a new version", file.substr(0, 131'072), "\"v0\"", "bytes=131072-4325375"},
      {"other bytes", std::string(131'072, 'x'), "\"v1-etag\"", "bytes=0-4194303"},
      {"a file that was begun anew", "short", "\"v1-etag\"", "bytes=0-4194303"},
      {"a longer file", Pattern(11'000'000), "\"v1-etag\"", "bytes=0-4194303"},
  };
  for (const auto& each : cases) {
    commuter::DownloadState old{
        .createdAt = Welm::Time::Now(), .total = 10'000'000, .validator = each.tag};
    old.Divide(false, false);
    old.fragments[0].Advance(std::string_view(file).substr(0, 131'072));
    Welm::ReplaceFile(state, old.Write(key));
    Welm::ReplaceFile(target + ".qmdownload", each.data);
    const size_t before = web.Requests().size();
    TransferRun run;
    const auto request = Download(web.Url("/x"), target);
    ASSERT_TRUE(run.engine.Run(*request)) << each.name;
    EXPECT_EQ(Ranges()[before], each.first) << each.name;
    EXPECT_TRUE(BytesOf(target) == file) << each.name;
    EXPECT_TRUE(IsAlone(target)) << each.name;
  }
}

TEST_F(DownloadTest, TheReasonOfACancelDecidesWhatStays) {
  for (const auto& [reason, stays] : {std::pair{2, true}, {3, true}, {4, true}, {6, false}}) {
    web.On("/x", [&](const ReceivedRequest& request) { return Beginning(request); });
    TransferRun run;
    const auto request = Download(web.Url("/x"), target);
    ASSERT_TRUE(run.engine.runner->AddRequest(request.get(), 1));
    ASSERT_TRUE(run.engine.TickUntil([&] { return std::filesystem::exists(state); }));
    run.engine.runner->CancelRequest(request.get(), reason);
    ASSERT_TRUE(run.engine.TickUntil([&] { return !run.engine.finished.empty(); }));
    EXPECT_EQ(request->GetCloseReason(), reason);
    EXPECT_EQ(std::filesystem::exists(state), stays) << reason;
    EXPECT_EQ(std::filesystem::exists(target + ".qmdownload"), stays) << reason;
  }
}

TEST_F(DownloadTest, ASilentServerIsGivenUpAndTheRestComesLater) {
  TestClock clock;
  web.On("/x", [&](const ReceivedRequest& request) { return Beginning(request); });
  TransferRun run;
  const auto first = Download(web.Url("/x"), target), second = Download(web.Url("/x"), target);
  ASSERT_TRUE(run.engine.runner->AddRequest(first.get(), 1));
  ASSERT_TRUE(run.engine.TickUntil([&] { return std::filesystem::exists(state); }));
  ASSERT_TRUE(run.engine.TickUntil([&] {
    clock.Advance(Welm::TimeDelta::FromSeconds(27));  // bytes may still come after the first time
    return !run.engine.finished.empty();
  }));
  EXPECT_FALSE(first->IsDownloadComplete());

  web.On("/x", [&](const ReceivedRequest& request) { return FileReply(request, file); });
  ASSERT_TRUE(run.engine.Run(*second));
  EXPECT_TRUE(BytesOf(target) == file);
  EXPECT_EQ(std::ranges::count(Ranges(), "bytes=0-4194303"), 1);
}

/// Else other calls would need a new connection for each, and soon get none any more.
TEST_F(DownloadTest, ThoseThatEndInOneSilenceCastDoubtOnConnectionsOnce) {
  TestClock clock;
  DoubtConnections();  // by this test's clock: those of others have been ahead
  const auto pass = [&](int seconds) {
    clock.Advance(Welm::TimeDelta::FromSeconds(seconds));
    return ConnectionKey();
  };
  web.On("", {.silent = true});
  TransferRun run;
  const auto first = Download(web.Url("/x"), target),
             second = Download(web.Url("/y"), target + "2");
  for (CHttpRequest* each : {first.get(), second.get()}) {
    pass(9);
    ASSERT_TRUE(run.engine.runner->AddRequest(each, 1));
    ASSERT_TRUE(
        run.engine.TickUntil([&] { return web.Requests().size() == 1 + (each != first.get()); }));
  }
  pass(9);
  pass(9);
  ASSERT_TRUE(run.engine.TickUntil([&] { return run.engine.finished.size() == 1; }));
  const int64_t key = pass(1);

  SetPatienceForTesting(1);
  CHttpRequest ordinary(7, web.Url("/z"), kGet);
  EXPECT_TRUE(run.engine.Run(ordinary));
  SetPatienceForTesting(120);
  EXPECT_EQ(pass(0), key);
  pass(8);
  ASSERT_TRUE(run.engine.TickUntil([&] { return run.engine.finished.size() == 3; }));
  EXPECT_EQ(pass(0), key + 1) << "the network has settled since";
}

TEST_F(DownloadTest, OnlyThoseUnderWayAreSlowedDownWhenTheHostWantsIt) {
  std::atomic<bool> isSwitched = false;
  web.On("/early", [&](const ReceivedRequest& request) {
    WaitUntil([&] { return isSwitched.load(); });
    return FileReply(request, file.substr(0, 4'000'000));
  });
  web.On("/late", [&](const ReceivedRequest& request) { return FileReply(request, file); });
  const auto early = Download(web.Url("/early"), folder / "early"),
             late = Download(web.Url("/late"), folder / "late");
  TransferRun run;
  ASSERT_TRUE(run.engine.runner->AddRequest(early.get(), 1));
  ASSERT_TRUE(run.engine.TickUntil([&] { return web.Requests().size() == 1; }));
  run.engine.runner->SetLimitFlag(1);
  isSwitched = true;
  ASSERT_TRUE(run.engine.runner->AddRequest(late.get(), 1));
  run.engine.runner->SetLimitFlag(1);  // as it is already
  ASSERT_TRUE(run.engine.TickUntil([&] { return !run.engine.finished.empty(); }));
  EXPECT_EQ(run.engine.finished.front(), late.get());
  EXPECT_TRUE(late->IsDownloadComplete());
}

TEST_F(DownloadTest, TwoDownloadsToOnePlaceDoNotMeet) {
  web.On("/x", [&](const ReceivedRequest& request) { return FileReply(request, file); });
  web.On("/y", [&](const ReceivedRequest& request) { return FileReply(request, "other"); });
  TransferRun run;
  const auto first = Download(web.Url("/x"), target), second = Download(web.Url("/y"), target);
  for (CHttpRequest* each : {first.get(), second.get()}) run.engine.runner->AddRequest(each, 1);
  ASSERT_TRUE(run.engine.TickUntil([&] { return run.engine.finished.size() == 2; }));
  EXPECT_TRUE(first->IsDownloadComplete() && second->IsDownloadComplete());
  const std::string bytes = BytesOf(target);
  EXPECT_TRUE(bytes == file || bytes == "other");
  EXPECT_TRUE(IsAlone(target));
}

TEST_F(DownloadTest, WhatServersRefuseIsTold) {
  const std::tuple<int, int, uint32_t> cases[] = {
      {404, 404, 100'000'404}, {500, 500, 100'000'500}, {204, -1, 100'002'204}};
  for (const auto& [answer, status, code] : cases) {
    web.On("/x", {.status = answer, .headers = {"x-qm-why: gone"}, .body = "an error page"});
    TransferRun run;
    const auto request = Download(web.Url("/x"), target);
    request->EnableResponseHeaders();
    ASSERT_TRUE(run.engine.Run(*request));
    EXPECT_EQ(request->GetHttpStatus(), status);
    EXPECT_EQ(request->GetErrorCode(), code);
    EXPECT_FALSE(request->IsDownloadComplete());
    Welm::CStringT why;
    EXPECT_TRUE(request->GetResponseHeader("x-qm-why", why));
    EXPECT_TRUE(std::filesystem::is_empty(folder.Path()));
  }
}

TEST_F(DownloadTest, ABadDiskIsTold) {
  web.On("/x", [&](const ReceivedRequest& request) { return FileReply(request, file); });
  const std::pair<const char*, void (*)(BadDisk&)> cases[] = {
      {"nothing gets written", [](BadDisk& disk) { disk.mostAtOnce = 0; }},
      {"nothing lasts", [](BadDisk& disk) { disk.canSync = false; }},
      {"the target can't be replaced", [](BadDisk& disk) { disk.canRename = false; }},
  };
  for (const auto& [name, spoil] : cases) {
    BadDisk disk(folder.Path());
    spoil(disk);
    TransferRun run;
    const auto request = Download(web.Url("/x"), target);
    ASSERT_TRUE(run.engine.Run(*request)) << name;
    EXPECT_EQ(request->GetCurlCode(), 23) << name;
    EXPECT_FALSE(request->IsDownloadComplete()) << name;
    EXPECT_TRUE(std::filesystem::is_empty(folder.Path())) << name;
  }
}

TEST_F(DownloadTest, ALibraryThatWasShutDownGoesOnInTheNextRunner) {
  web.On("/x", [&](const ReceivedRequest& request) { return FileReply(request, file); });
  commuter::TransferLibrary library;
  const auto first = Download(web.Url("/x"), target), second = Download(web.Url("/x"), target);
  {
    Engine engine(nullptr, &library);
    engine.runner->SetFlags(4);
    engine.runner->SetLimitFlag(1);
    first->SetTransferSessionOption(50'000);
    ASSERT_TRUE(engine.runner->AddRequest(first.get(), 1));
    ASSERT_TRUE(engine.TickUntil([&] { return std::filesystem::exists(state); }));
  }
  const size_t before = web.Requests().size();
  Engine engine(nullptr, &library);
  engine.runner->SetFlags(4);
  ASSERT_TRUE(engine.Run(*second));
  EXPECT_TRUE(BytesOf(target) == file);
  EXPECT_NE(Ranges()[before], "bytes=0-4194303");
}

struct Listener : IBufferSink {
  void OnBufferTotalSize(const Welm::CStringT&, uint64_t size) override {
    total = size;
    onCall();
  }
  uint32_t OnBufferData(const Welm::CStringT&, const char* data, uint32_t length) override {
    EXPECT_EQ(std::this_thread::get_id(), host);
    bytes.append(data, length);
    onCall();
    return bytes.size() > most ? 0 : length;
  }
  std::function<void()> onCall = [] {};
  const std::thread::id host = std::this_thread::get_id();
  size_t most = std::string::npos;
  uint64_t total = 0;
  std::string bytes;
};

TEST_F(DownloadTest, ARangeGoesToItsListenerOnTheHostThread) {
  web.On("/x", [&](const ReceivedRequest& request) { return FileReply(request, file); });
  TransferRun run;
  for (const size_t most : {std::string::npos, size_t(100'000)}) {
    const auto listener = std::make_shared<Listener>();
    listener->most = most;
    CHttpRequest request(317, web.Url("/x"), "", 0);
    request.SetDownloadRange(1000, 500'000);
    request.SetBufferSink(listener);
    ASSERT_TRUE(run.engine.Run(request));
    EXPECT_EQ(listener->total, file.size());
    const bool takesAll = most == std::string::npos;
    EXPECT_EQ(request.GetCurlCode(), takesAll ? 0 : 23);
    EXPECT_EQ(listener->bytes == file.substr(1000, 500'000), takesAll);
  }
}

TEST_F(DownloadTest, AServerWithoutRangesStillGivesTheBeginning) {
  web.On("/x", {.body = file});
  TransferRun run;
  for (const uint64_t begin : {0, 1000}) {
    const auto listener = std::make_shared<Listener>();
    CHttpRequest request(317, web.Url("/x"), "", 0);
    request.SetDownloadRange(begin, 200'000);
    request.SetBufferSink(listener);
    ASSERT_TRUE(run.engine.Run(request));
    EXPECT_EQ(request.GetCurlCode() == 0, begin == 0);
    EXPECT_TRUE(listener->bytes == (begin == 0 ? file.substr(0, 200'000) : ""));
  }
}

TEST_F(DownloadTest, WhoSendsMoreThanTheRangeIsStopped) {
  web.On("/x", [&](const ReceivedRequest& request) {
    ScriptedReply reply = FileReply(request, file.substr(0, 100'000));
    reply.headers.push_back("Content-Length: 1000000000000");
    reply.then = [](Stream& stream) {
      while (stream.Write(std::string(100'000, 'x'))) continue;
    };
    return reply;
  });
  TransferRun run;
  const auto whole = Download(web.Url("/x"), target);
  ASSERT_TRUE(run.engine.Run(*whole));
  EXPECT_TRUE(BytesOf(target) == file.substr(0, 100'000));

  const auto listener = std::make_shared<Listener>();
  CHttpRequest range(317, web.Url("/x"), "", 0);
  range.SetDownloadRange(1000, 50'000);
  range.SetBufferSink(listener);
  ASSERT_TRUE(run.engine.Run(range));
  EXPECT_TRUE(listener->bytes == file.substr(1000, 50'000));
}

TEST_F(DownloadTest, ARangeThatComesInPiecesIsAskedForToItsEnd) {
  web.On("/x", [&](const ReceivedRequest& request) {
    ScriptedReply reply = FileReply(request, file);
    reply.body.resize(std::min<size_t>(reply.body.size(), 100'000));
    return reply;
  });
  TransferRun run;
  const auto listener = std::make_shared<Listener>();
  CHttpRequest request(317, web.Url("/x"), "", 0);
  request.SetDownloadRange(1000, 250'000);
  request.SetBufferSink(listener);
  ASSERT_TRUE(run.engine.Run(request));
  EXPECT_TRUE(listener->bytes == file.substr(1000, 250'000));
}

TEST_F(DownloadTest, AListenerMayTickOrStopTheEngineWhileMoreWaits) {
  for (const int stopsAt : {0, 1, 2}) {
    std::atomic<int> asked = 0;
    web.On("/x", [&](const ReceivedRequest& request) {
      ScriptedReply reply = FileReply(request, file);
      reply.body.resize(std::min<size_t>(reply.body.size(), 100'000));
      ++asked;
      return reply;
    });
    TransferRun run;
    const auto listener = std::make_shared<Listener>();
    int calls = 0;
    listener->onCall = [&] {
      ++calls == stopsAt ? run.engine.runner->Stop() : run.engine.runner->HeartBeat();
    };
    CHttpRequest request(317, web.Url("/x"), "", 0);
    request.SetDownloadRange(0, 250'000);
    request.SetBufferSink(listener);
    ASSERT_TRUE(run.engine.runner->AddRequest(&request, 1));
    WaitUntil([&] { return asked == 3; });  // two pieces have come by then
    ASSERT_TRUE(
        run.engine.TickUntil([&] { return stopsAt ? calls > 0 : !run.engine.finished.empty(); }));
    EXPECT_TRUE(listener->bytes == file.substr(0, std::vector{250'000, 0, 100'000}[stopsAt]))
        << stopsAt;
  }
}

}  // namespace
