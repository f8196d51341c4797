// Requests through the whole engine, against a real HTTPS server on loopback.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <zlib.h>

#include <filesystem>

#include "httprequest/curl_request.h"
#include "httprequest/doubtful_connections.h"
#include "httprequest/user_agent.h"
#include "include/downloading_progress.h"
#include "platform/deployment.h"
#include "tests/httprequest/engine.h"
#include "tests/support/temp_folder.h"
#include "tests/support/web_service.h"

namespace {

using testing::ElementsAre;

std::string Gzip(const std::string& plain) {
  std::string packed(compressBound(plain.size()) + 32, '\0');
  z_stream stream{};
  deflateInit2(&stream, 9, Z_DEFLATED, 16 + MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(plain.data()));
  stream.avail_in = uInt(plain.size());
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = uInt(packed.size());
  deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

/// So many megabytes of one letter, which are never in memory at once.
std::string GzipOfMegabytes(size_t count) {
  const std::string megabyte(1 << 20, 'a');
  std::string packed(count * 2000 + 100, '\0');  // they shrink to a thousandth
  z_stream stream{};
  deflateInit2(&stream, 9, Z_DEFLATED, 16 + MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = uInt(packed.size());
  while (count--) {
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(megabyte.data()));
    stream.avail_in = uInt(megabyte.size());
    deflate(&stream, count ? Z_NO_FLUSH : Z_FINISH);
  }
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

TEST(Transfer, AGetBringsStatusBodyAndHeaders) {
  WebService web;
  web.On("/a", {.headers = {"X-One: 1", "set-cookie: cred=abc; Path=/"}, .body = "hello"});
  Engine engine;
  CHttpRequest request(7, web.Url("/a?q=1"), kGet);
  request.EnableResponseHeaders();
  request.AddCookie("b", "2");
  request.AddCookie("a", "1");

  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(request.GetHttpStatus(), 200);
  EXPECT_STREQ(request.GetResponseData(), "hello");
  EXPECT_EQ(request.GetLocalIP(), "127.0.0.1");
  Welm::CStringT value;
  EXPECT_TRUE(request.GetResponseHeader("x-one", value));
  EXPECT_EQ(value, "1");

  const ReceivedRequest received = web.Requests().at(0);
  EXPECT_EQ(received.target, "/a?q=1");
  EXPECT_EQ(received.Header("Cookie"), "a=1;b=2;");
  EXPECT_EQ(received.Header("QM-PROP"), "Mac.Quro");
}

TEST(Transfer, PostsGoOutAsFormOrAsRawBody) {
  WebService web;
  web.On("/p", ScriptedReply{});
  Engine engine;

  CHttpRequest form(7, web.Url("/p"), kPost);
  form.AddParam("b", "2");
  form.AddParam("a", "x y&z");
  ASSERT_TRUE(engine.Run(form));

  CHttpRequest raw(7, web.Url("/p"), kPut);
  raw.AddParam("a", "not sent beside a raw body");
  raw.SetPostData("{}", 2, 1, kJson);
  ASSERT_TRUE(engine.Run(raw));

  const auto received = web.Requests();
  ASSERT_EQ(received.size(), 2u);
  const auto fields = received[0].Fields();
  ASSERT_EQ(fields.size(), 2u);
  EXPECT_EQ(fields[0].name + "=" + fields[0].value, "a=x y&z");
  EXPECT_EQ(fields[1].name, "b");
  EXPECT_EQ(received[1].method, "PUT");
  EXPECT_EQ(received[1].body, "{}");
  EXPECT_EQ(received[1].Header("Content-Type"), "application/json;charset=UTF-8");
}

TEST(Transfer, ACloneTellsThatItWasSentBefore) {
  WebService web;
  web.On("/p", ScriptedReply{});
  Engine engine;
  CHttpRequest request(7, web.Url("/p"), kPost);
  request.SetPostData("body", 4, 1, kNoContentType);
  const auto second = request.Clone();
  ASSERT_TRUE(engine.Run(request));
  ASSERT_TRUE(engine.Run(*second));
  const auto received = web.Requests();
  EXPECT_EQ(received[0].body, "body");
  EXPECT_EQ(received[1].body, "body");
  const auto countOf = [](const ReceivedRequest& request, const std::string& line) {
    return std::ranges::count(request.headers, line);
  };
  EXPECT_EQ(countOf(received[0], "QM-PROP: Mac.Quro"), 1);
  EXPECT_EQ(countOf(received[1], "QM-PROP: Mac.Quro"), 2);
}

TEST(Transfer, RepliesHaveACap) {
  WebService web;
  web.On("/", [](const ReceivedRequest& request) {
    return ScriptedReply{.body = std::string(std::stoul(request.Field("size")), 'x')};
  });
  Engine engine;
  const struct {
    int32_t type;
    uint32_t size;
    int32_t curlCode;
  } cases[] = {{7, 1'300'000, 0}, {7, 2'100'000, 0}, {7, 2'200'000, 23}, {604, 5'000'000, 0}};
  for (const auto& [type, size, curlCode] : cases) {
    CHttpRequest request(type, web.Url("/?size=" + std::to_string(size)), kGet);
    ASSERT_TRUE(engine.Run(request));
    EXPECT_EQ(request.GetCurlCode(), curlCode) << size;
    EXPECT_TRUE(curlCode || request.GetResponseDataSize() == size);
  }
}

TEST(Transfer, AReplyThatBreaksOffIsNoSuccess) {
  WebService web;
  web.On("/a", {.body = std::string(100, 'x'), .break_after = 50});
  Engine engine;
  CHttpRequest request(7, web.Url("/a"), kGet);
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(request.GetHttpStatus(), -1);
  EXPECT_EQ(request.GetErrorCode(), 100018000u);
  EXPECT_EQ(request.GetResponseDataSize(), 0u);
}

TEST(Transfer, WhatMayTakeLongEndsOnlyWhenNothingMoves) {
  constexpr int kPieces = 30;
  WebService web;
  const auto sendPieces = [](int count) {
    return [count](Stream& stream) {
      for (int i = 0; i < count && stream.Write("piece"); ++i) stream.Pause(100);
      while (stream.Pause(1000)) continue;
    };
  };
  const std::vector<std::string> length = {"Content-Length: " + std::to_string(5 * kPieces)};
  web.On("/steady", {.headers = length, .then = sendPieces(kPieces)});
  web.On("/silent", {.headers = length, .then = sendPieces(0)});
  const TempFolder folder;
  SetPatienceForTesting(2);
  Engine engine;
  // In the clear: an eighth of that patience is little for a handshake.
  const std::string url = "http://127.0.0.1:" + std::to_string(web.Port());
  CHttpRequest steady(7, url + "/steady", kGet), silent(7, url + "/silent", kGet);
  CHttpRequest steadyFile(96, url + "/steady", folder / "a", 0);
  CHttpRequest silentFile(96, url + "/silent", folder / "b", 0);
  for (CHttpRequest* each : {&steady, &silent}) each->SetConnectionPolicy({.holdSend = 1});
  for (CHttpRequest* each : {&steady, &silent, &steadyFile, &silentFile}) {
    ASSERT_TRUE(engine.runner->AddRequest(each, 1));
  }
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 4; }));
  SetPatienceForTesting(120);
  for (const CHttpRequest* each : {&steady, &steadyFile}) EXPECT_EQ(each->GetHttpStatus(), 200);
  for (const CHttpRequest* each : {&silent, &silentFile}) EXPECT_EQ(each->GetCurlCode(), 28);
}

/// In milliseconds, on this process's connection to that port.
int LongestSilence(int port) {
  int longest = 0;
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
    const int socket = std::stoi(entry.path().filename());
    sockaddr_in6 peer{};  // IPv4 has the port at the same place
    socklen_t size = sizeof peer;
    if (getpeername(socket, reinterpret_cast<sockaddr*>(&peer), &size) != 0) continue;
    size = sizeof longest;
    if (ntohs(peer.sin6_port) == port) {
      getsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &longest, &size);
    }
  }
  return longest;
}

TEST(Transfer, AServerThatHasNoRoomForAWhileIsNotTakenForDead) {
  std::atomic<bool> hasRoom = false;
  LoopbackServer server({}, [&](Stream& stream) {
    while (!hasRoom && stream.Pause(10)) continue;
    ReceivedRequest received;
    RequestReader(stream).Next(received);
    stream.Write("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
    stream.Pause(-1);
  });
  const std::string body(20'000'000, 'x');
  CHttpRequest upload(7, "https://127.0.0.1:" + std::to_string(server.Port()), kPost);
  upload.SetPostData(body.data(), uint32_t(body.size()), 1, kJson);
  Engine engine;
  ASSERT_TRUE(engine.runner->AddRequest(&upload, 1));
  ASSERT_TRUE(engine.TickUntil(
      [&] { return LongestSilence(server.Port()) == 120'000 || !engine.finished.empty(); }));
  hasRoom = true;
  ASSERT_TRUE(engine.TickUntil([&] { return !engine.finished.empty(); }));
  EXPECT_EQ(upload.GetHttpStatus(), 200);
  EXPECT_EQ(LongestSilence(server.Port()), 30'000) << "later calls notice a dead network as usual";
}

TEST(Transfer, ACancelledUploadLeavesNoPatienceToItsConnection) {
  using namespace std::string_literals;
  // HTTP/2: the client may send 2 GB, which the server doesn't read.
  const std::string settings = "\0\0\6\4\0\0\0\0\0\0\4\x7f\xff\xff\xff"s;
  const std::string moreForAll = "\0\0\4\x8\0\0\0\0\0\x7f\0\0\0"s;
  LoopbackServer server({.http2 = true}, [&](Stream& stream) {
    stream.Write(settings + moreForAll);
    stream.Pause(-1);
  });
  const std::string body(20'000'000, 'x');
  CHttpRequest upload(7, "https://127.0.0.1:" + std::to_string(server.Port()), kPost);
  upload.SetPostData(body.data(), uint32_t(body.size()), 1, kJson);
  Engine engine;
  ASSERT_TRUE(engine.runner->AddRequest(&upload, 1));
  ASSERT_TRUE(engine.TickUntil([&] { return LongestSilence(server.Port()) == 120'000; }));
  engine.runner->CancelRequest(&upload, 1);
  ASSERT_TRUE(engine.TickUntil([&] { return !engine.finished.empty(); }));
  EXPECT_EQ(LongestSilence(server.Port()), 30'000);
}

TEST(Transfer, AHeaderThatBreaksOffIsNoSuccess) {
  LoopbackServer server({}, [](Stream& stream) {
    ReceivedRequest received;
    RequestReader(stream).Next(received);
    stream.Write("HTTP/1.1 200 OK\r\nContent-Le");
  });
  const std::string url = "https://127.0.0.1:" + std::to_string(server.Port());
  const TempFolder folder;
  Engine engine;
  CHttpRequest request(7, url, kGet), download(96, url, folder / "a", 0), waited(7, url, kGet);
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(request.GetHttpStatus(), -1);
  ASSERT_TRUE(engine.Run(download));
  EXPECT_FALSE(download.IsDownloadComplete());
  EXPECT_FALSE(engine.runner->RunRequestSync(&waited, 1));
}

TEST(Transfer, ABodyWhereNoneCanBeIsNotTheNextAnswer) {
  LoopbackServer server({}, [](Stream& stream) {
    RequestReader reader(stream);
    for (ReceivedRequest received; reader.Next(received);) {
      stream.Write("HTTP/1.1 204 No Content\r\nContent-Length: 5\r\n\r\n");
      if (!stream.Pause(5) || !stream.Write("hello")) return;
    }
  });
  Engine engine;
  for (int i = 0; i < 3; ++i) {
    CHttpRequest request(7, "http://127.0.0.1:" + std::to_string(server.Port()), kGet);
    ASSERT_TRUE(engine.Run(request));
    EXPECT_EQ(request.GetHttpStatus(), 204);
  }
}

TEST(Transfer, ARefusedLoginIsNotTriedAgainWithoutAProxy) {
  WebService web;
  web.On("/a", {.status = 401, .headers = {"WWW-Authenticate: Basic realm=\"x\""}});
  Engine engine;
  CHttpRequest request(7, web.Url("/a"), kPost);
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(request.GetHttpStatus(), 401);
  EXPECT_EQ(web.Requests().size(), 1u);
}

TEST(Transfer, PackedRepliesAreUnpacked) {
  WebService web;
  const std::string large = std::string(3'000'000, 'a') + "end";
  web.On("/small", {.headers = {"content-encoding: gzip"}, .body = Gzip("hello")});
  web.On("/large", {.headers = {"Content-Encoding: gzip"}, .body = Gzip(large)});
  web.On("/broken", {.headers = {"Content-Encoding: gzip"}, .body = "no gzip"});
  web.On("/refused", {.status = 403, .headers = {"Content-Encoding: gzip"}, .body = Gzip("why")});
  Engine engine;
  for (const auto& [path, body] : {std::pair("/small", std::string("hello")),
                                   {"/large", large},
                                   {"/broken", "no gzip"},
                                   {"/refused", "why"}}) {
    CHttpRequest request(7, web.Url(path), kGet);
    request.EnableGzip({.gzip = 1});
    ASSERT_TRUE(engine.Run(request));
    EXPECT_TRUE(request.GetResponseData() == body) << path;
  }
  EXPECT_EQ(web.Requests()[0].Header("Accept-Encoding"), "gzip");
}

TEST(Transfer, APackedReplyThatGrowsWithoutEndFailsAlone) {
  WebService web;
  const struct {
    int32_t type;
    size_t megabytes;
    int32_t curlCode;
  } cases[] = {{7, 63, 0}, {7, 65, 23}, {604, 65, 0}, {604, 257, 23}};
  for (const auto& [type, megabytes, curlCode] : cases) {
    const size_t size = megabytes << 20;
    web.On("/a", {.headers = {"Content-Encoding: gzip"}, .body = GzipOfMegabytes(megabytes)});
    Engine engine;
    CHttpRequest request(type, web.Url("/a"), kGet);
    request.EnableGzip({.gzip = 1});
    ASSERT_TRUE(engine.Run(request));
    EXPECT_EQ(request.GetCurlCode(), curlCode) << megabytes;
    EXPECT_EQ(request.GetHttpStatus(), curlCode ? -1 : 200);
    EXPECT_EQ(request.GetResponseDataSize(), curlCode ? 0 : size);
  }
}

TEST(Transfer, OnlyTheLastAnswerOfARedirectCounts) {
  WebService web;
  web.On("/a", {.status = 302, .headers = {"Location: /b", "X-Old: 1"}, .body = "moved"});
  web.On("/b", {.headers = {"X-New: 1"}, .body = "here"});
  Engine engine;
  CHttpRequest request(7, web.Url("/a"), kGet);
  request.EnableResponseHeaders();
  ASSERT_TRUE(engine.Run(request));
  EXPECT_STREQ(request.GetResponseData(), "here");
  Welm::CStringT value;
  EXPECT_FALSE(request.GetResponseHeader("X-Old", value));
  EXPECT_TRUE(request.GetResponseHeader("X-New", value));
}

TEST(Transfer, ARedirectToItselfEnds) {
  WebService web;
  web.On("/a", {.status = 302, .headers = {"Location: /a"}});
  Engine engine;
  CHttpRequest request(7, web.Url("/a"), kGet);
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(request.GetCurlCode(), 47);
  EXPECT_EQ(web.Requests().size(), 6u);
}

TEST(Transfer, AServerIsTheSameHoweverItsNameIsTyped) {
  WebService web;
  const std::string port = std::to_string(web.Port());
  web.On("/a", {.status = 307, .headers = {"Location: https://localhost:" + port + "/end"}});
  web.On("/end", ScriptedReply{});
  CHttpRequest form(1, "https://LocalHost:" + port + "/a", kPost);
  form.AddParam("name", "ann");
  form.AddCookie("key", "1");
  Engine engine;
  ASSERT_TRUE(engine.Run(form));
  EXPECT_EQ(form.GetHttpStatus(), 200);
  EXPECT_EQ(web.Requests().back().Header("Cookie"), "key=1;");
}

TEST(Transfer, ALinkCanNotReadALocalFile) {
  WebService web;
  web.On("/a", {.status = 302, .headers = {"Location: file:///etc/hostname"}});
  Engine engine;
  for (const std::string& url : {web.Url("/a"), std::string("file:///etc/hostname")}) {
    CHttpRequest request(7, url, kGet);
    ASSERT_TRUE(engine.Run(request));
    EXPECT_EQ(request.GetCurlCode(), 1) << url;
    EXPECT_EQ(request.GetResponseDataSize(), 0u);
  }
}

TEST(Transfer, IdentityStaysWithTheProductsServers) {
  Welm::SetDeploymentForTesting(R"({"domains": {"service": ["web.example"]}})");
  WebService web;
  web.On("/own", {.status = 302, .headers = {"Location: " + web.Url("/foreign")}});
  web.On("/foreign", ScriptedReply{});
  Engine engine;
  constexpr int32_t kUntouched = -1;
  for (int32_t headerFlags : {kUntouched, 1, 0}) {
    const std::string port = std::to_string(web.Port());
    CHttpRequest request(7, "https://web.example:" + port + "/own", kGet);
    request.AddResolveEntry("web.example:" + port + ":127.0.0.1");
    if (headerFlags != kUntouched) request.SetHeaderFlags(headerFlags);
    ConnectionPolicy policy = ConnectionPolicy::ForBuilders();
    policy.unrestrictedAuth = 1;
    request.SetConnectionPolicy(policy);
    ASSERT_TRUE(engine.Run(request));
    EXPECT_EQ(request.GetHttpStatus() == 200, headerFlags == 0);
    EXPECT_EQ(web.Requests("/foreign").size(), headerFlags ? 0u : 1u);
  }
  Welm::SetDeploymentForTesting("{}");
}

TEST(Transfer, OnlyTheProductsServersLearnWhoAsksHoweverManyRedirectsLeadThere) {
  // The first address is its builder's choice, whatever its domain.
  Welm::SetDeploymentForTesting(R"({"domains": {"production": ["own.example"]}})");
  WebService web;
  const std::string port = std::to_string(web.Port());
  const auto at = [&](const std::string& host, const std::string& path) {
    return "https://" + host + ":" + port + path;
  };
  const auto leadTo = [&](const std::string& url) {
    return ScriptedReply{.status = 307, .headers = {"Location: " + url}};
  };
  web.On("/near", leadTo(at("localhost", "/end")));
  web.On("/far", leadTo(at("127.0.0.1", "/back")));
  web.On("/back", leadTo(at("localhost", "/end")));
  web.On("/end", ScriptedReply{});
  Engine engine;
  for (const char* path : {"/near", "/far"}) {
    CHttpRequest request(7, at("web.example", path), kPost);
    request.AddResolveEntry("web.example:" + port + ":127.0.0.1");
    request.SetAnnouncedHosts(std::make_shared<HostSet>(HostSet{"localhost"}));
    request.AddCookie("qak", "1");
    request.AddHeader("QM-CID: 2", "QM-CID", "2");
    request.AddHeader("X-Auth-Token: 3");
    request.SetPostData("body", 4, 1, kJson);
    ASSERT_TRUE(engine.Run(request));
    EXPECT_EQ(request.GetHttpStatus(), 200);
    EXPECT_EQ(request.GetAnsweredURL(), at("localhost", "/end"));
    EXPECT_EQ(web.Requests("/end").back().body, "body") << "uploads need it";
  }
  const auto seen = [&](const ReceivedRequest& request) {
    return request.Header("Cookie") + request.Header("QM-CID") + request.Header("X-Auth-Token");
  };
  EXPECT_EQ(seen(web.Requests("/end")[0]), "qak=1;23");
  EXPECT_EQ(seen(web.Requests("/back")[0]), "");
  EXPECT_EQ(seen(web.Requests("/end")[1]), "") << "on no later hop either";
  EXPECT_EQ(web.Requests("/back")[0].Header("Content-Type"), "application/json;charset=UTF-8");
  EXPECT_EQ(web.Requests("/back")[0].Header("User-Agent"), GetHttpUserAgent());
  Welm::SetDeploymentForTesting("{}");
}

TEST(Transfer, OnlyAGetFollowsFromHttpsToHttpAndTellsNobodyWhoAsks) {
  WebService web;
  const std::string open = "http://127.0.0.1:" + std::to_string(web.Port()) + "/open";
  web.On("/a", {.status = 307, .headers = {"Location: " + open}});
  web.On("/open", ScriptedReply{});
  Engine engine;
  for (const int32_t method : {kPost, kPut, kGet}) {
    CHttpRequest request(7, web.Url("/a"), method);
    request.AddParam("password", "secret");
    request.AddCookie("qak", "1");
    request.AddBearerAuthorization("token");
    ConnectionPolicy policy;
    policy.unrestrictedAuth = 1;
    request.SetConnectionPolicy(policy);
    ASSERT_TRUE(engine.Run(request));
    EXPECT_EQ(request.GetHttpStatus(), method == kGet ? 200 : 307);
    EXPECT_EQ(request.GetCurlCode(), 0);
  }
  const auto received = web.Requests("/open");
  ASSERT_EQ(received.size(), 1u);
  EXPECT_EQ(received[0].Header("Cookie") + received[0].Header("Authorization"), "");
}

TEST(Transfer, NothingOfARequestIsLeftForTheNext) {
  WebService web;
  web.On("/a", ScriptedReply{});
  Engine engine;
  CHttpRequest first(7, web.Url("/a"), kPut), second(7, web.Url("/a"), kGet);
  first.SetPostData("body", 4, 1, kJson);
  first.AddCookie("key", "1");
  first.AddHeader("X-Auth-Token: 2");
  first.AddBearerAuthorization("token");
  first.SetUserAgent("another");
  ASSERT_TRUE(engine.Run(first));
  ASSERT_TRUE(engine.Run(second));
  const auto received = web.Requests();
  EXPECT_EQ(received[0].Header("User-Agent"), "another");
  EXPECT_EQ(received[1].method, "GET");
  EXPECT_EQ(received[1].Header("User-Agent"), GetHttpUserAgent());
  for (const char* name : {"Authorization", "Cookie", "X-Auth-Token", "Content-Type"}) {
    EXPECT_NE(received[0].Header(name), "") << name;
    EXPECT_EQ(received[1].Header(name), "") << name;
  }
}

TEST(Transfer, CookiesFollowARedirectOnlyAmongTheProductsServers) {
  Welm::SetDeploymentForTesting(
      R"({"domains": {"service": ["web.example"], "regional": ["localhost"]}})");
  WebService web;
  const std::string port = std::to_string(web.Port());
  web.On("/near", {.status = 302, .headers = {"Location: https://localhost:" + port + "/end"}});
  web.On("/far", {.status = 302, .headers = {"Location: https://127.0.0.1:" + port + "/end"}});
  web.On("/open", {.status = 302, .headers = {"Location: http://web.example:" + port + "/end"}});
  web.On("/end", ScriptedReply{});
  Engine engine;
  for (const char* path : {"/near", "/far", "/open"}) {
    CHttpRequest request(7, "https://web.example:" + port + path, kGet);
    request.AddResolveEntry("web.example:" + port + ":127.0.0.1");
    request.AddCookie("key", "1");
    request.AddBearerAuthorization("token");
    ASSERT_TRUE(engine.Run(request));
    EXPECT_EQ(request.GetHttpStatus(), 200);
    EXPECT_EQ(web.Requests(path)[0].Header("Authorization"), "Bearer token");
    EXPECT_EQ(web.Requests("/end").back().Header("Authorization"), "");
  }
  EXPECT_EQ(web.Requests("/far")[0].Header("Cookie"), "key=1;");
  EXPECT_EQ(web.Requests("/end")[0].Header("Cookie"), "key=1;");
  EXPECT_EQ(web.Requests("/end")[1].Header("Cookie"), "");
  EXPECT_EQ(web.Requests("/end")[2].Header("Cookie"), "") << "everybody could read it";
  Welm::SetDeploymentForTesting("{}");
}

TEST(Transfer, EveryHandleChecksItsServer) {
  WebService web({.expired = true});
  web.On("/a", ScriptedReply{});
  Engine engine;
  CHttpRequest posted(7, web.Url("/a"), kGet);
  ASSERT_TRUE(engine.runner->AddRequest(&posted, 0));  // no settings were asked for
  ASSERT_TRUE(engine.TickUntil([&] { return !engine.finished.empty(); }));
  EXPECT_EQ(posted.GetCurlCode(), 60);

  CHttpRequest waited(7, web.Url("/a"), kGet);
  EXPECT_FALSE(engine.runner->RunRequestSync(&waited, 0));
  EXPECT_EQ(waited.GetCurlCode(), 60);
  EXPECT_TRUE(web.Requests().empty());
}

TEST(Transfer, ACallerCanWaitForTheReply) {
  WebService web;
  web.On("/a", {.body = "hello"});
  Engine engine;
  CHttpRequest request(7, web.Url("/a"), kGet);
  EXPECT_TRUE(engine.runner->RunRequestSync(&request, 1));
  EXPECT_STREQ(request.GetResponseData(), "hello");
  EXPECT_TRUE(engine.finished.empty());
}

TEST(Transfer, AWaitingCallerCanBeReleased) {
  WebService web;
  web.On("/silent", {.silent = true});
  Engine engine;
  CHttpRequest request(7, web.Url("/silent"), kGet);
  std::thread caller([&] { EXPECT_FALSE(engine.runner->RunRequestSync(&request, 1)); });
  while (web.Requests().empty()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  request.CloseConnection(3);
  caller.join();
  EXPECT_EQ(request.GetCloseReason(), 3);
  EXPECT_EQ(request.GetHttpStatus(), 0);
}

TEST(Transfer, ACancelledRequestComesBackFromWhereverItIs) {
  WebService web;
  web.On("/silent", {.silent = true});
  Engine engine;
  CHttpRequest running(7, web.Url("/silent"), kGet);
  CHttpRequest delayed(7, web.Url("/silent"), kGet);
  CHttpRequest fresh(7, web.Url("/silent"), kGet);
  delayed.SetDelay(1'000'000);
  engine.runner->AddRequest(&running, 1);
  engine.runner->AddRequest(&delayed, 1);
  ASSERT_TRUE(engine.TickUntil([&] { return web.Requests().size() == 1; }));
  engine.runner->AddRequest(&fresh, 1);

  CHttpRequest unknown(7, web.Url("/silent"), kGet);
  engine.runner->CancelRequest(&unknown, 3);
  EXPECT_EQ(unknown.GetCloseReason(), 0);
  engine.runner->CancelRequest("unknown", 3);
  for (CHttpRequest* request : {&running, &delayed, &fresh}) {
    engine.runner->CancelRequest(request->GetRequestID(), 4);
  }
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 3; }));
  for (CHttpRequest* request : engine.finished) {
    EXPECT_EQ(request->GetHttpStatus(), 0);
    EXPECT_EQ(request->GetCurlCode(), 0);
    EXPECT_EQ(request->GetCloseReason(), 4);
  }
  EXPECT_FALSE(engine.runner->IsBusy());
}

TEST(Transfer, ADelayIsCountedFromTheMakingOfTheRequest) {
  WebService web;
  web.On("/a", ScriptedReply{});
  static Welm::Time now;
  now = Welm::Time::FromTimeT(1'000'000);
  Welm::Time::SetClockForTesting([] { return now; });
  Engine engine;
  CHttpRequest later(7, web.Url("/a"), kGet), request(7, web.Url("/a"), kGet);
  later.SetDelay(1'000'000);
  engine.runner->AddRequest(&later, 1);
  request.SetDelay(1500);
  engine.runner->AddRequest(&request, 1);
  now = now + Welm::TimeDelta::FromMilliseconds(1499);
  engine.runner->HeartBeat();
  EXPECT_TRUE(request.IsDelayed());
  now = now + Welm::TimeDelta::FromMilliseconds(1);
  ASSERT_TRUE(engine.TickUntil([&] { return !engine.finished.empty(); }));
  EXPECT_FALSE(request.IsDelayed());
  EXPECT_TRUE(later.IsDelayed());
  EXPECT_EQ(request.m_waitsSince, Welm::Time::Uptime());
  Welm::Time::SetClockForTesting({});
}

TEST(Transfer, AnAbortedRequestSendsNothing) {
  WebService web;
  Engine engine;
  CHttpRequest request(7, web.Url("/a"), kPost);
  request.MarkAborted(1);
  ASSERT_TRUE(engine.Run(request));
  EXPECT_TRUE(web.Requests().empty());
}

/// Lets the first one through that asks.
struct Judge : IConnectionPKSink {
  bool OnRaceRequestWon(const Welm::CStringT&) override { return !decided.exchange(1); }
  std::atomic<int> decided = 0;
};

/// Ends the kept connection when a request has chosen it and not yet left.
struct Spoiler : IConnectionPKSink {
  bool OnRaceRequestWon(const Welm::CStringT&) override {
    leave = true;
    while (!left) std::this_thread::yield();
    return 1;
  }
  std::atomic<bool> leave = false, left = false;
};

TEST(Transfer, APostGoesOutAgainOnlyWhenTheServerNeverReceivedIt) {
  enum End { kInTime, kTooLate, kReset };
  const std::pair<End, std::string> cases[] = {{kInTime, "http"},   {kTooLate, "http"},
                                               {kReset, "http"},    {kInTime, "https"},
                                               {kTooLate, "https"}, {kReset, "https"}};
  for (const auto& [end, scheme] : cases) {
    const bool inTime = end == kInTime;
    Spoiler spoiler;
    std::atomic<int> posts = 0;
    LoopbackServer server({}, [&, ends = end](Stream& stream) {
      RequestReader reader(stream);
      ReceivedRequest received;
      const bool isFirst = stream.Number() == 1;
      while (reader.Next(received)) {
        posts += received.method == "POST";
        if (isFirst && posts) return ends == kReset ? stream.Reset() : stream.Close();
        Send(stream, received, {});
        if (!isFirst || !inTime) continue;
        while (!spoiler.leave) std::this_thread::yield();
        stream.Close();
        spoiler.left = true;
        return;
      }
    });
    const std::string url = scheme + "://127.0.0.1:" + std::to_string(server.Port());
    Engine engine;
    CHttpRequest first(7, url, kGet), post(7, url, kPost);
    if (inTime) {
      ConnectionPolicy policy = ConnectionPolicy::ForBuilders();
      policy.racePart = 1;
      policy.raceSink = &spoiler;
      post.SetConnectionPolicy(policy);
    }
    ASSERT_TRUE(engine.Run(first));
    ASSERT_TRUE(engine.Run(post));
    EXPECT_EQ(post.GetHttpStatus(), inTime ? 200 : 0) << scheme;
    EXPECT_EQ(post.GetCurlCode(), inTime ? 0 : 52) << scheme;
    EXPECT_EQ(posts, 1) << scheme << " " << end;
  }
}

TEST(Transfer, APostArrivesOnceThoughOneKeptConnectionEndsAfterTheOther) {
  for (const std::string scheme : {"http", "https"}) {
    Spoiler spoiler;
    std::atomic<int> posts = 0, gets = 0;
    LoopbackServer server({}, [&](Stream& stream) {
      RequestReader reader(stream);
      ReceivedRequest received;
      while (reader.Next(received)) {
        if (received.method == "POST") {
          ++posts;
          return stream.Reset();
        }
        ++gets;
        while (gets < 2) std::this_thread::yield();  // so that there are two connections
        Send(stream, received, {});
        if (stream.Number() != 1) continue;
        // The first one, which libcurl chooses, ends before the request leaves.
        while (!spoiler.leave) std::this_thread::yield();
        stream.Close();
        spoiler.left = true;
        return;
      }
    });
    const std::string url = scheme + "://127.0.0.1:" + std::to_string(server.Port());
    Engine engine;
    CHttpRequest first(7, url, kGet), second(7, url, kGet), post(7, url, kPost);
    engine.runner->AddRequest(&first, 1);
    engine.runner->AddRequest(&second, 1);
    ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 2; }));
    ConnectionPolicy policy = ConnectionPolicy::ForBuilders();
    policy.racePart = 1;
    policy.raceSink = &spoiler;
    post.SetConnectionPolicy(policy);
    ASSERT_TRUE(engine.Run(post));
    EXPECT_EQ(posts, 1) << scheme;
    EXPECT_EQ(post.GetHttpStatus(), 0);
    EXPECT_EQ(post.GetCurlCode(), 52);
  }
}

TEST(Transfer, TheLoserOfARaceSendsNothing) {
  WebService web;
  web.On("/a", ScriptedReply{});
  Engine engine;
  Judge judge;
  CHttpRequest first(7, web.Url("/a"), kPost), second(7, web.Url("/a"), kPost);
  for (CHttpRequest* request : {&first, &second}) {
    request->SetPostData("body", 4, 1, kJson);
    ConnectionPolicy policy = ConnectionPolicy::ForBuilders();
    policy.racePart = 1;
    policy.raceSink = &judge;
    request->SetConnectionPolicy(policy);
    engine.runner->AddRequest(request, 1);
  }
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 2; }));
  EXPECT_EQ(web.Requests().size(), 1u);
  EXPECT_NE(first.GetConnectionPolicy().raceWon, second.GetConnectionPolicy().raceWon);
  EXPECT_NE(first.GetConnectionPolicy().raceLost, second.GetConnectionPolicy().raceLost);
  const auto later = first.Clone();
  ASSERT_TRUE(engine.Run(*later));
  EXPECT_EQ(later->GetHttpStatus(), 200) << "it takes no part in the race";
}

TEST(Transfer, SomeOnlyWantToKnowWhetherTheCertificateIsAccepted) {
  WebService web;
  web.On("/a", ScriptedReply{});
  Engine engine;
  CHttpRequest request(253, web.Url("/a"), kGet);
  ASSERT_TRUE(engine.Run(request));
  EXPECT_EQ(request.GetCloseReason(), 1);
  EXPECT_EQ(request.GetCurlCode(), 0);
  EXPECT_TRUE(web.Requests().empty());
}

struct Listener : IQPAdvDownloadingProgress {
  int32_t OnProgress(const Welm::CStringT&, double total, double now) override {
    EXPECT_EQ(std::this_thread::get_id(), owner);
    if (now <= total) last = now;
    return 0;
  }
  std::thread::id owner = std::this_thread::get_id();
  double last = 0;
};

TEST(Transfer, ProgressIsToldOnTheHostThread) {
  WebService web;
  web.On("/a", {.body = std::string(1'000'000, 'x')});
  Engine engine;
  Listener listener;
  CHttpRequest request(7, web.Url("/a"), kGet);
  request.SetProgressSink(&listener);
  ASSERT_TRUE(engine.Run(request));
  EXPECT_GT(listener.last, 0);
  double total = 0, now = 0;
  EXPECT_TRUE(request.GetProgress(total, now));
  EXPECT_EQ(total, 1'000'000);
}

TEST(Transfer, TheCurrentTransferCanBeHeld) {
  WebService web;
  const auto mayAnswer = std::make_shared<std::atomic<bool>>(false);
  web.On("/a", {.body = "hello", .after = mayAnswer});
  web.On("/b", ScriptedReply{});
  Engine engine;
  CHttpRequest earlier(24, web.Url("/a"), kGet), current(24, web.Url("/a"), kGet);
  CHttpRequest other(7, web.Url("/b"), kGet);
  current.SetConnectionPolicy({.holdSend = 1});
  engine.runner->AddRequest(&earlier, 1);
  engine.runner->AddRequest(&current, 1);
  ASSERT_TRUE(engine.TickUntil([&] { return web.Requests().size() == 2; }));
  engine.runner->PauseCurrentTransfers();
  ASSERT_TRUE(engine.Run(other));  // by then the worker has heard of the pause
  *mayAnswer = true;
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 2; }));
  SetPatienceForTesting(1);  // while it is held, nobody expects it to move
  std::this_thread::sleep_for(std::chrono::milliseconds(1100));
  engine.runner->HeartBeat();
  EXPECT_THAT(engine.finished, ElementsAre(&other, &earlier));
  engine.runner->ResumeCurrentTransfers();
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 3; }));
  SetPatienceForTesting(120);
  EXPECT_STREQ(current.GetResponseData(), "hello");

  // Now there is none to hold.
  CHttpRequest next(7, web.Url("/a"), kGet), last(7, web.Url("/a"), kGet);
  engine.runner->PauseCurrentTransfers();
  ASSERT_TRUE(engine.Run(next));
  engine.runner->ResumeCurrentTransfers();
  ASSERT_TRUE(engine.Run(last));
  EXPECT_EQ(engine.finished.size(), 5u);
}

TEST(Transfer, WatchedDownloadsThatBeginDuringAPauseAreHeldToo) {
  WebService web;
  const auto mayAnswer = std::make_shared<std::atomic<bool>>(false);
  web.On("/a", {.body = "hello", .after = mayAnswer});
  web.On("/b", ScriptedReply{});
  Engine engine;
  CHttpRequest running(24, web.Url("/a"), kGet), second(24, web.Url("/b"), kGet);
  CHttpRequest third(24, web.Url("/b"), kGet), cancelled(24, web.Url("/b"), kGet);
  CHttpRequest other(7, web.Url("/b"), kGet);
  engine.runner->AddRequest(&running, 1);
  ASSERT_TRUE(engine.TickUntil([&] { return web.Requests().size() == 1; }));
  engine.runner->PauseCurrentTransfers();
  for (CHttpRequest* each : {&second, &third, &cancelled}) engine.runner->AddRequest(each, 1);
  ASSERT_TRUE(engine.Run(other));
  engine.runner->CancelRequest(&cancelled, 1);
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() >= 2; }));
  *mayAnswer = true;
  EXPECT_THAT(engine.finished, ElementsAre(&other, &cancelled));
  EXPECT_EQ(web.Requests().size(), 2u);
  engine.runner->ResumeCurrentTransfers();
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 5; }));
  for (const CHttpRequest* each : {&running, &second, &third}) {
    EXPECT_EQ(each->GetHttpStatus(), 200);
  }
}

TEST(Transfer, AHostGetsAFewConnectionsAndAllRequests) {
  WebService web;
  const auto mayAnswer = std::make_shared<std::atomic<bool>>(false);
  web.On("/a", {.delay_ms = 5, .after = mayAnswer});
  std::vector<std::unique_ptr<CHttpRequest>> requests;
  Engine engine;
  for (int i = 0; i < 100; ++i) {
    requests.push_back(std::make_unique<CHttpRequest>(7, web.Url("/a"), kGet));
    engine.runner->AddRequest(requests.back().get(), 1);
  }
  engine.runner->CancelRequest(requests.back().get(), 2);  // it still waits for a connection
  *mayAnswer = true;
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() == 100; }));
  EXPECT_EQ(requests.back()->GetCloseReason(), 2);
  const auto received = web.Requests();
  EXPECT_EQ(received.size(), 99u);
  EXPECT_LE(std::ranges::max(received, {}, &ReceivedRequest::connection).connection, 20);
}

TEST(Transfer, RequestsThatGetNoAnswerHoldUpNoOthers) {
  for (const bool areGivenUp : {true, false}) {  // or on connections that may be dead
    WebService web;
    web.On("/silent", {.silent = true});
    std::vector<std::unique_ptr<CHttpRequest>> silent;
    CHttpRequest waiting(7, web.Url("/a"), kGet);
    Engine engine;
    for (int i = 0; i < 20; ++i) {  // as many connections as a host gets
      silent.push_back(std::make_unique<CHttpRequest>(7, web.Url("/silent"), kGet));
      ASSERT_TRUE(engine.runner->AddRequest(silent.back().get(), 1));
    }
    ASSERT_TRUE(engine.TickUntil([&] { return web.Requests().size() == silent.size(); }));
    ASSERT_TRUE(engine.runner->AddRequest(&waiting, 1));
    if (!areGivenUp) DoubtConnections();
    for (const auto& each : silent) {
      if (areGivenUp) each->MarkAborted(1);
    }
    ASSERT_TRUE(engine.TickUntil([&] { return !engine.finished.empty(); }));
    EXPECT_EQ(engine.finished.front(), &waiting);
  }
}

TEST(Transfer, EveryRequestComesBackOnceWhateverHappensToIt) {
  WebService web;
  web.On("/ok", {.body = "x"});
  web.On("/slow", {.delay_ms = 20});
  web.On("/broken", {.body = std::string(100, 'x'), .break_after = 10});
  web.On("/silent", {.silent = true});
  web.KeepRequests(false);
  const char* paths[] = {"/ok", "/slow", "/broken", "/silent"};
  constexpr size_t kCount = 400;
  std::vector<std::unique_ptr<CHttpRequest>> requests;
  Engine engine;
  for (size_t i = 0; i < kCount; ++i) {
    const bool again = i % 7 == 6;
    requests.push_back(
        again ? requests[i - 4]->Clone()
              : std::make_unique<CHttpRequest>(7, web.Url(paths[i % 4]), i % 3 ? kGet : kPost));
    if (i % 5 == 0) requests[i]->SetDelay(int32_t(i % 20));
    engine.runner->AddRequest(requests[i].get(), 1);
    if (i % 11 == 10) engine.runner->CancelRequest(requests[i - 10 + i % 9].get(), 1);
    if (i % 13 == 0) engine.runner->HeartBeat();
  }
  for (const auto& request : requests) {
    const bool neverAnswered = request->GetURL().ends_with("/silent");
    if (neverAnswered) engine.runner->CancelRequest(request.get(), 2);
  }
  ASSERT_TRUE(engine.TickUntil([&] { return engine.finished.size() >= kCount; }));
  std::ranges::sort(engine.finished);
  EXPECT_EQ(std::ranges::adjacent_find(engine.finished), engine.finished.end());
  EXPECT_FALSE(engine.runner->IsBusy());
}

TEST(Transfer, TheEngineCanStopInTheMiddle) {
  WebService web;
  web.On("/silent", {.silent = true});
  web.On("/a", {.body = "x"});
  std::vector<std::unique_ptr<CHttpRequest>> requests;
  {
    Engine engine;
    for (int i = 0; i < 500; ++i) {
      const char* path = i % 2 ? "/silent" : "/a";
      requests.push_back(std::make_unique<CHttpRequest>(7, web.Url(path), kGet));
      engine.runner->AddRequest(requests.back().get(), 1);
      if (i == 250) engine.TickUntil([&] { return !engine.finished.empty(); });
    }
  }
  requests.clear();
}

}  // namespace
