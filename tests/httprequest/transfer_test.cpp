// Requests through the whole engine, against a real HTTPS server on loopback.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/httprequest/engine.h"
#include "tests/support/web_service.h"

namespace {

using testing::ElementsAre;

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
  EXPECT_EQ(request.GetCredCookie(), "abc");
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

}  // namespace
