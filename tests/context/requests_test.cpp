// How requests are written.
#include <json/value.h>

#include "qWebService/context_requests.h"
#include "tests/httprequest/engine.h"
#include "tests/support/scripted_proxy.h"
#include "tests/support/started_host.h"
#include "tests/support/web_service.h"

namespace {

class Requests : public StartedHost {
 protected:
  Requests() { m_context.m_memos = &m_memos; }

  static Welm::CStringT UrlOf(Draft&& draft) {
    const RequestPtr request = draft.Finish();
    return request ? request->GetURL() : Welm::CStringT("refused");
  }

  SessionMemos m_memos;
  CNVWebServiceContext m_context;
};

}  // namespace

TEST_F(Requests, KeepOutsideTextsInTheirPlace) {
  const auto segment = [&](std::string_view text) {
    return UrlOf(std::move(Get(m_context, "https://h", "file").Segment(text).Segment("x")));
  };
  const std::pair<const char*, const char*> kSegments[] = {
      {"42_a-b.c~d", "https://h/file/42_a-b.c~d/x"},
      {"user@host:1=", "https://h/file/user@host:1=/x"},
      {"a/b?c#d", "https://h/file/a%2Fb%3Fc%23d/x"},
      {"..;a", "https://h/file/..%3Ba/x"},  // many servers cut a segment at ";"
      {"a%2Fb \xC3\xA4\r\n", "https://h/file/a%252Fb%20%C3%A4%0D%0A/x"},
      {"..", "refused"},
      {".", "refused"},
      {"", "refused"},
      // Many servers read "%2F" as "/", too.
      {"a/../../b", "refused"},
      {"a/..", "refused"},
      {"a%2F..%2Fb", "https://h/file/a%252F..%252Fb/x"},
  };
  for (const auto& [text, expected] : kSegments) EXPECT_EQ(segment(text), expected) << text;

  const std::pair<const char*, const char*> kGivenSegments[] = {
      {"a%2Fb%25 c;d", "https://h/file/a%2Fb%25%20c%3Bd/x"},
      {"100%.png", "https://h/file/100%25.png/x"},  // else servers refuse the whole address
      {"5%2", "https://h/file/5%252/x"},
      {"%2e%2E", "refused"},
      {"a%2F..%2Fb", "refused"},
      {"a%2f%2e%2e", "refused"},
      {"a%00/../../b", "refused"},
  };
  for (const auto& [text, expected] : kGivenSegments) {
    EXPECT_EQ(
        UrlOf(std::move(Get(m_context, "https://h", "file").Segment(AsGiven(text)).Segment("x"))),
        expected)
        << text;
  }

  EXPECT_EQ(UrlOf(std::move(Get(m_context, "https://h/", "/a?v=1")
                                .Query("q", "x&y=/z?#+")
                                .Query("n", -5)
                                .Query("e", Escaped("a+b@c")))),
            "https://h/a?v=1&q=x%26y=/z?%23%2B&n=-5&e=a%2Bb%40c");
}

TEST_F(Requests, NeedAServer) {
  const std::pair<const char*, const char*> kServers[] = {
      {"", "refused"},
      {"h.example", "https://h.example/a"},
      {"https://h.example/b//", "https://h.example/b/a"},
      {"http://127.0.0.1:80", "http://127.0.0.1:80/a"},
      {"h.example?u=https://x", "refused"},
      {"https://", "refused"},
  };
  for (const auto& [server, expected] : kServers) {
    EXPECT_EQ(UrlOf(Post(m_context, server, "a")), expected) << server;
  }
  EXPECT_EQ(UrlOf(Get(m_context, "h.example/a?u=http://x", "")), "https://h.example/a?u=http://x");
  EXPECT_EQ(UrlOf(Get(m_context, "/files/a.png", "")), "refused") << "no server is called files";
}

TEST_F(Requests, AreNoneWhenAnythingIsRefused) {
  const auto draft = [&] { return Post(m_context, "https://gov.example", "a"); };
  EXPECT_NE(draft().Needs("x").Header("a", "b").Finish(), nullptr);
  EXPECT_EQ(draft().Needs("").Finish(), nullptr);
  EXPECT_EQ(draft().Header("a", "b\r\nc: d").Finish(), nullptr);
  EXPECT_EQ(draft().Bearer("b\nc: d").Finish(), nullptr);
  m_context.m_memos = nullptr;
  EXPECT_EQ(draft().Finish(), nullptr);
  EXPECT_NE(draft().NoCommonHeaders().Finish(), nullptr);
}

TEST_F(Requests, SayWhatTheyWereTold) {
  WebService web;
  web.On("/a", ScriptedReply{});
  const auto send = [&](Draft& draft) {
    const RequestPtr request = draft.NoCommonHeaders().Finish();
    EXPECT_TRUE(request && request->PerformSync());
    return web.Requests().back();
  };

  const ReceivedRequest form = send(Post(m_context, web.Url(), "a", 105)
                                        .Param("n", 7)
                                        .Param("empty", "")
                                        .ParamIfSet("zero", 0)
                                        .Version()
                                        .Cookie("qmk", "a b"));
  EXPECT_EQ(form.Fields().size(), 2u);
  EXPECT_EQ(form.Field("n") + form.Field("cv"), "76.1 (2)");
  EXPECT_EQ(form.Header("Cookie"), "qmk=a%20b;");

  ::Json::Value json;
  json["a"] = 1;
  const ReceivedRequest raw = send(Put(m_context, web.Url(), "a")
                                       .Json(json)
                                       .VersionHeader()
                                       .HeaderIfSet("none", "")
                                       .HeaderLine("customEmoji:1")
                                       .Bearer("t"));
  EXPECT_EQ(raw.method + raw.body, "PUT{\"a\":1}");
  EXPECT_EQ(raw.Header("Content-Type"), "application/json;charset=UTF-8");
  EXPECT_EQ(raw.Header("cv") + raw.Header("customEmoji") + raw.Header("Authorization"),
            "6.1 (2)1Bearer t");
  EXPECT_EQ(raw.Header("none"), "");
}

TEST_F(Requests, TellOnlyOwnServersWhoAsks) {
  m_memos[kWebSessionMemo].Set("session", {});
  m_context.SetWebServer("https://web.customer.test");
  const std::pair<const char*, bool> kLinks[] = {
      {"https://files.gov.example/a", true},
      {"https://web.customer.test:8443/a", true},
      {"http://files.gov.example/a", false},
      {"https://gov.example.evil.test/a", false},
      {"https://evil.test/?https://gov.example", false},
  };
  for (const auto& [link, isOwn] : kLinks) {
    const RequestPtr request = Get(m_context, link, "").Finish();
    ASSERT_NE(request, nullptr) << link;
    Welm::CStringT key;
    EXPECT_EQ(request->GetCookieValue("qak", key), isOwn) << link;
  }
}

/// Whatever addresses servers have announced.
TEST_F(Requests, TellNobodyInTheClear) {
  ServerDomainInfo info;
  info.xaigDomain = "http://mail.example";
  m_context.SetDomainRecord(0, info);
  m_context.GetMailServerURL();
  m_context.SetWebServer("https://web.customer.test");
  for (const char* const server :
       {"web.customer.test", "https://web.customer.test", "web.customer.test/a?from=http://b"}) {
    EXPECT_EQ(m_context.ForServer(server, "secret"), "secret") << server;
  }
  for (const char* const server : {"http://web.customer.test", "http://evil.test"}) {
    EXPECT_EQ(m_context.ForServer(server, "secret"), "") << server;
  }
}

TEST_F(Requests, KeepSecretsOutOfOpenLetters) {
  const Welm::CSensitiveStringT secret = "s";
  const auto info = [&](const char* server) {
    return Post(m_context, server, "a")
        .Cookie("c", "s")
        .Bearer("s")
        .Header("X-Token", "s")
        .Header("Content-Type", "t")
        .Param("p", secret)
        .NoCommonHeaders()
        .Finish()
        ->GetRequestInfo();
  };
  const auto sealed = info("https://h"), open = info("http://h");
  EXPECT_EQ(sealed.headers.size(), open.headers.size() + 1);
  EXPECT_EQ(sealed.cookies.size() + sealed.params.size(), 2u);
  EXPECT_EQ(sealed.bearer, secret);
  EXPECT_TRUE(open.cookies.empty() && open.params.empty() && open.bearer.IsEmpty());
  EXPECT_EQ(Post(m_context, "http://h", "a").Needs(secret).Finish(), nullptr);
  EXPECT_EQ(Post(m_context, "http://h", "a").Carries(secret).Finish(), nullptr);
  EXPECT_TRUE(Post(m_context, "http://h", "a").Carries({}).Finish());
  EXPECT_EQ(Post(m_context, "http://h", "a").Reveal(secret), "");
  EXPECT_EQ(Post(m_context, "h", "a").Reveal(secret), "s");
}

TEST_F(Requests, WriteOnlyFilesThatTheirPathNames) {
  const std::string path("/thesis.doc\0.png", 16);
  EXPECT_EQ(Get(m_context, "https://h", "a").ToFile(path, 0, {}).Finish(), nullptr);
}

TEST_F(Requests, OfTheHostGoOutAsTheyAre) {
  WebService web;
  web.On("/a", ScriptedReply{});
  ScriptedProxy proxy;
  UrlRequestParams_s params;
  params.url = web.Url("/a");
  params.requestId = "r1";
  params.headers = {{"X-One", "1"}};
  params.tunnelHeaders = {{"X-Proxy", "2"}};

  const RequestPtr request = CreateQBUrlRequest(params);
  ASSERT_NE(request, nullptr);
  EXPECT_EQ(request->GetRequestID(), "r1");
  EXPECT_EQ(request->m_type, 535);
  request->SetProxy("127.0.0.1:" + std::to_string(proxy.Port()));
  ASSERT_TRUE(Engine().Run(*request));
  ASSERT_EQ(request->GetHttpStatus(), 200);
  ASSERT_FALSE(proxy.Requests().empty());
  EXPECT_EQ(proxy.Requests()[0].Header("X-Proxy"), "2");
  EXPECT_EQ(proxy.Requests()[0].Header("X-One"), "");
  EXPECT_EQ(web.Requests()[0].Header("X-One"), "1");
  EXPECT_EQ(web.Requests()[0].Header("X-Proxy"), "") << "headers for the proxy end there";

  const struct {
    int32_t post;
    const char* body;
    int32_t method;
  } kMethods[] = {{0, "", kGet}, {1, "", kPost}, {1, "b", kPost}, {0, "b", kGetWithBody}};
  for (const auto& c : kMethods) {
    params.post = c.post;
    params.body = c.body;
    EXPECT_EQ(CreateQBUrlRequest(params)->GetMethod(), c.method);
  }
  params.headers = {{"X", "1\r\nY: 2"}};
  EXPECT_EQ(CreateQBUrlRequest(params), nullptr);
}
