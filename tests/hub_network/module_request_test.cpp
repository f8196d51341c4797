// Requests that the host words itself, through the whole hub.
#include <gmock/gmock.h>
#include <qurobase-web-service.pb.h>

#include "crypto/encodings.h"
#include "qWebService/hub.h"
#include "qWebService/module_reply.h"
#include "tests/support/recording_host.h"
#include "tests/support/scripted_proxy.h"
#include "tests/support/started_host.h"
#include "tests/support/web_service.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

struct ReplyHost : INVWebServiceSink {
  void OnModuleReply(const Welm::CStringT& text) override {
    std::string bytes;
    ASSERT_TRUE(crypto::FromBase64(text, bytes));
    qurobase_web_service::Response response;
    ASSERT_TRUE(response.ParseFromString(bytes));
    replies.push_back(response.http_response());
  }
  std::vector<qurobase_web_service::HTTPResponse> replies;
};

struct ModuleRequest : StartedHost {
  ModuleRequest() {
    hub.NotifyAfterInit();
    hub.AddSink(&host);
  }

  static Welm::CStringT Encode(const qurobase_web_service::Request& request) {
    return crypto::ToBase64(request.SerializeAsString());
  }
  bool Send(const std::string& id, const std::string& method, const std::string& url,
            const std::string& proxy = "") {
    qurobase_web_service::Request request;
    auto& http = *request.mutable_http_request();
    http.set_id(id);
    http.set_method(method);
    http.set_url(url);
    if (!proxy.empty()) http.set_proxy(proxy);
    if (method == "POST") http.set_body("b=1");
    (*http.mutable_request_headers())["X-One"] = "1";
    (*http.mutable_additional_proxy_tunnel_headers())["X-Proxy"] = "2";
    return hub.HandleQBRequest(Encode(request));
  }
  bool TickUntil(const std::function<bool()>& condition) {
    for (int i = 0; i < 60'000 && !condition(); ++i) {
      hub.OnIdle();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return condition();
  }

  WebService web;
  ReplyHost host;
  CNVWebService hub;
};

TEST_F(ModuleRequest, BringsTheHostItsReply) {
  const std::string body("he\0lo", 5);
  web.On("/a", {.status = 201, .headers = {"X-Two: 2"}, .body = body});
  EXPECT_TRUE(Send("a1", "POST", web.Url("/a")));
  ASSERT_TRUE(TickUntil([&] { return !host.replies.empty(); }));
  const auto& reply = host.replies[0];
  EXPECT_EQ(reply.id(), "a1");
  EXPECT_EQ(reply.status_code(), 201);
  EXPECT_EQ(reply.body(), body);
  EXPECT_EQ(reply.error(), "");
  EXPECT_EQ(reply.headers().at("X-Two"), "2");
  const ReceivedRequest received = web.Requests().at(0);
  EXPECT_EQ(received.method, "POST");
  EXPECT_EQ(received.Header("X-One"), "1");
  EXPECT_EQ(received.Header("X-Proxy"), "");
  EXPECT_EQ(received.body, "b=1");
}

TEST_F(ModuleRequest, TellsWhyThereIsNone) {
  EXPECT_TRUE(Send("a1", "GET", "https://127.0.0.1:1/"));
  ASSERT_TRUE(TickUntil([&] { return !host.replies.empty(); }));
  EXPECT_EQ(host.replies[0].status_code(), -1);
  EXPECT_NE(host.replies[0].error(), "");
}

TEST_F(ModuleRequest, RefusesWhatItCannotRead) {
  qurobase_web_service::Request nothing;
  for (const Welm::CStringT& text :
       {Welm::CStringT("?"), Welm::CStringT("AA=="), Encode(nothing)}) {
    EXPECT_FALSE(hub.HandleQBRequest(text)) << text;
  }
  for (const char* url : {"", "file:///etc/passwd", "ftp://h/"}) {
    EXPECT_FALSE(Send("a", "GET", url)) << url;
  }
}

TEST_F(ModuleRequest, CanBeCancelled) {
  web.On("/slow", {.delay_ms = 50});
  web.On("/a", {.delay_ms = 100});
  Send("a1", "GET", web.Url("/slow"));
  ASSERT_TRUE(TickUntil([&] { return !web.Requests().empty(); }));
  qurobase_web_service::Request cancel;
  cancel.mutable_cancel_request()->set_id("a1");
  EXPECT_TRUE(hub.HandleQBRequest(Encode(cancel)));
  Send("a2", "GET", "HTTPS" + web.Url("/a").substr(5));
  ASSERT_TRUE(TickUntil([&] { return !host.replies.empty(); }));
  EXPECT_THAT(host.replies, SizeIs(1));
  EXPECT_EQ(host.replies[0].id(), "a2");
}

TEST_F(ModuleRequest, GetsOneOfSeveralWishesInOneMessage) {
  Welm::SetDeploymentForTesting(R"({"network": {"dns_servers": ["nonsense"]}})");
  qurobase_web_service::Request all;
  all.mutable_http_request()->set_url(web.Url("/a"));
  all.mutable_cancel_request()->set_id("a1");
  EXPECT_TRUE(hub.HandleQBRequest(Encode(all)));
  hub.OnIdle();
  EXPECT_THAT(host.replies, IsEmpty());

  all.mutable_dns_txt_lookup_request()->set_id("q1");
  EXPECT_TRUE(hub.HandleQBRequest(Encode(all)));
  hub.OnIdle();
  EXPECT_THAT(host.replies, SizeIs(1)) << "the lookup has failed at once";
  EXPECT_THAT(web.Requests(), IsEmpty());
}

TEST_F(ModuleRequest, ThatNamesAProxyRunsAgainstACopyWithoutIt) {
  web.On("/a", ScriptedReply{.delay_ms = 20});
  ScriptedProxy proxy;
  EXPECT_TRUE(Send("a1", "POST", web.Url("/a"), "https://127.0.0.1:1"));
  ASSERT_TRUE(TickUntil([&] { return host.replies.size() == 1; }));
  EXPECT_TRUE(Send("a2", "POST", web.Url("/a"), proxy.Url("https")));
  ASSERT_TRUE(TickUntil([&] { return host.replies.size() == 2; }));
  TickUntil([n = 50]() mutable { return --n == 0; });
  ASSERT_THAT(host.replies, SizeIs(2));
  for (const auto& reply : host.replies) EXPECT_EQ(reply.status_code(), 200);
  EXPECT_EQ(host.replies[0].id(), "a1");
  EXPECT_EQ(host.replies[1].id(), "a2");
  ASSERT_THAT(web.Requests(), SizeIs(2)) << "each POST arrives once";
  for (const auto& received : web.Requests()) {
    EXPECT_EQ(received.Header("X-One"), "1");
    EXPECT_EQ(received.Header("X-Proxy"), "");
  }
}

TEST_F(ModuleRequest, ReachesThroughItsProxyWhatNothingElseReaches) {
  web.On("/a", ScriptedReply{});
  ScriptedProxy proxy;
  const std::string url = "https://only.invalid:" + std::to_string(web.Port()) + "/a";
  EXPECT_TRUE(Send("a1", "GET", url, proxy.Url()));
  ASSERT_TRUE(TickUntil([&] { return !proxy.Requests().empty(); }));
  EXPECT_EQ(proxy.Requests()[0].Header("X-Proxy"), "2");
}

TEST_F(ModuleRequest, HasNoOtherWayWhereAProxyIsMandatory) {
  web.On("/a", ScriptedReply{});
  SetPolicy(66, "1");
  EXPECT_TRUE(Send("a1", "GET", web.Url("/a"), "https://127.0.0.1:1"));
  ASSERT_TRUE(TickUntil([&] { return !host.replies.empty(); }));
  EXPECT_EQ(host.replies[0].status_code(), -1);
  EXPECT_THAT(web.Requests(), IsEmpty());
}

TEST(ModuleReply, OfALookup) {
  EXPECT_EQ(EncodeUrlRequestResult(
                {.kind = UrlRequestResult_s::kDnsTxt, .requestId = "q1", .records = {"v=1", "x"}}),
            "Gg4KAnExEgAaA3Y9MRoBeA==");
}

}  // namespace
