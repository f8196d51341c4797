// The request object by itself.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "httprequest/http_request.h"
#include "httprequest/user_agent.h"
#include "platform/settings.h"
#include "tests/support/test_clock.h"

using namespace NV_webservice::httprequest;
using testing::ElementsAre;
using testing::Pair;

namespace {

CHttpRequest Get(int32_t type = 7) {
  return CHttpRequest(type, "https://h.example/a", kGet);
}

std::vector<std::string> Lines(const CHttpRequest& request) {
  std::vector<std::string> lines;
  for (const auto& header : request.GetRequestInfo().headers) lines.push_back(header.line);
  return lines;
}

TEST(Request, HeadersAreAddedAndReplacedByName) {
  CHttpRequest request = Get();
  const size_t own = Lines(request).size();
  EXPECT_TRUE(request.AddHeader("Accept-Language: de", "Accept-Language", "de"));
  EXPECT_FALSE(request.AddHeaderEx("Accept: x", "Accept", "x", 1)) << "there is none to replace";
  EXPECT_TRUE(request.AddHeaderEx("Accept: x", "Accept", "x", 0));
  EXPECT_TRUE(request.AddHeaderEx("accept-language: fr", "accept-language", "fr", 1));
  EXPECT_TRUE(request.AddHeader("QM-CID: 1", "QM-CID", "1"));
  EXPECT_TRUE(request.AddHeader("QM-CID: 2", "QM-CID", "2"));

  auto lines = Lines(request);
  lines.erase(lines.begin(), lines.begin() + long(own));
  EXPECT_THAT(lines, ElementsAre("accept-language: fr", "Accept: x", "QM-CID: 1"));
}

TEST(Request, NothingThatGoesIntoAHeaderMayHoldALineBreak) {
  CHttpRequest request = Get();
  const size_t own = Lines(request).size();
  EXPECT_FALSE(request.AddHeader("A: 1\r\nB: 2"));
  EXPECT_FALSE(request.AddHeaderEx("A: 1\nB: 2", "A", "1", 0));
  EXPECT_FALSE(request.AddProxyHeader("A: 1\r\nB: 2"));
  EXPECT_FALSE(request.AddFormBuffer("a", "a.txt", "text/plain\r\nB: 2", "x", 1));
  EXPECT_FALSE(request.AddCookie("a", "1\r\nB: 2"));
  EXPECT_FALSE(request.AddBearerAuthorization("t\r\nB: 2"));
  request.SetUserAgent("a\r\nB: 2");
  EXPECT_EQ(request.GetRequestInfo().userAgent, "");
  EXPECT_EQ(Lines(request).size(), own);
  EXPECT_TRUE(request.GetRequestInfo().cookies.empty());
  EXPECT_TRUE(request.GetRequestInfo().bearer.IsEmpty());
}

TEST(Request, ACloneKeepsAllThatWasSet) {
  CHttpRequest request(7, "https://h.example/a", kPost);
  request.m_requestIdOverride = "no-guid";
  request.m_userData = std::make_shared<int>(5);
  request.SetPostData("body", 4, 0, kJson);
  request.SetUserPassword("u", "p");
  request.AddBearerAuthorization("token");
  request.SetSessionKey("key");
  request.SetTrackingID("track");
  request.SetDelay(500);
  request.m_abortOnGiveUp = 1;
  request.SetProxy("proxy.example:443");
  request.AddResolveEntry("h.example:443:127.0.0.1");
  request.SetReply({.status = 500, .body = "broken"});

  const auto second = request.Clone()->Clone();
  EXPECT_EQ(second->GetCloneCount(), 2);
  EXPECT_EQ(second->m_preparedAt, request.m_preparedAt);
  EXPECT_EQ(second->GetRequestID(), "no-guid");
  EXPECT_EQ(*std::any_cast<std::shared_ptr<int>>(second->m_userData), 5);
  EXPECT_EQ(*second->GetRequestInfo().postData, "body");
  EXPECT_EQ(second->GetRequestInfo().userAndPassword.View(), "u:p");
  EXPECT_EQ(second->GetRequestInfo().bearer.View(), "token");
  EXPECT_EQ(second->GetSessionKey().View(), "key");
  EXPECT_EQ(second->GetTrackingID(), "track");
  EXPECT_EQ(second->GetDelay(), 500);
  EXPECT_TRUE(second->m_abortOnGiveUp);
  EXPECT_EQ(second->GetRequestInfo().explicitProxy, "proxy.example:443");
  EXPECT_EQ(second->GetRequestInfo().resolveEntry, "h.example:443:127.0.0.1");
  EXPECT_EQ(second->GetHttpStatus(), 0);
  EXPECT_STREQ(second->GetResponseData(), "");

  EXPECT_NE(Get().GetRequestID(), Get().GetRequestID());
}

TEST(Request, ErrorsBecomeOneNumber) {
  const struct {
    HttpReply reply;
    uint32_t code;
  } cases[] = {
      {{.status = 404}, 100000404},
      {{.status = 0, .curlCode = 28, .osError = 60}, 6028000},
      {{.status = 503, .curlCode = 56, .osError = 104}, 10456503},
      {{.status = -1, .curlCode = 18}, 100018000},
  };
  for (const auto& [reply, code] : cases) {
    CHttpRequest request = Get();
    request.SetReply(reply);
    EXPECT_EQ(request.GetErrorCode(), code);
  }
}

TEST(Request, ParametersAreSigned) {
  CHttpRequest request = Get();
  EXPECT_FALSE(request.AddParam("empty", ""));
  request.AddParam("b", "2");
  request.AddParam("a", "x y");
  request.AddParam("gone", "1");
  request.RemoveParam("gone");

  std::map<Welm::CStringT, Welm::CStringT> sorted;
  Welm::CStringT names, signature;
  EXPECT_FALSE(request.SignParams(sorted, names, signature, "", "/api/x"));
  ASSERT_TRUE(request.SignParams(sorted, names, signature, "secret", "/api/x"));
  EXPECT_EQ(names, "a,b");
  EXPECT_EQ(signature, "XClhj5trFPYUv4TPDJpFQl7v1E82MlNbgh9HceWebAw=");
}

TEST(Request, ReplyHeadersAreReadWithoutRegardToCase) {
  CHttpRequest request = Get();
  request.SetReply({.headerLines = {"HTTP/1.1 200 OK", "Via: 1", "VIA:  2 "}});
  Welm::CStringT value;
  EXPECT_FALSE(request.GetResponseHeader("via", value)) << "nobody asked for headers";

  request.EnableResponseHeaders();
  EXPECT_TRUE(request.GetResponseHeader("via", value));
  EXPECT_EQ(value, "1");
  std::vector<Welm::CStringT> values;
  EXPECT_TRUE(request.GetResponseHeaderValues("via", values));
  EXPECT_THAT(values, ElementsAre("1", "2"));
  CHttpRequest::HeaderMap headers;
  request.GetResponseHeaders(headers);
  EXPECT_THAT(headers, ElementsAre(Pair("Via", "1")));
}

TEST(Request, CookiesOfAReplyAreReadByName) {
  CHttpRequest request = Get();
  request.EnableResponseHeaders();
  request.SetReply(
      {.headerLines = {"Set-Cookie: sid2=z",
                       "set-cookie: sid=abc; Path=/; Secure; Expires=Wed, 21-Oct-26 07:28:00 GMT",
                       "Set-Cookie: sid=late", "Set-Cookie: other=1"}});
  std::map<Welm::CStringT, HttpCookieItem> cookies;
  request.ParseSetCookie({"sid"}, cookies);
  ASSERT_EQ(cookies.size(), 1u);
  const HttpCookieItem& cookie = cookies["sid"];
  EXPECT_EQ(cookie.value, "abc");
  EXPECT_EQ(cookie.path, "/");
  EXPECT_TRUE(cookie.secure);
  EXPECT_FALSE(cookie.httponly);
  EXPECT_EQ(cookie.expiry.ToTimeT(), 1792567680);
}

TEST(Request, CookiesExpireWhenTheirServerSaysSo) {
  const TestClock clock(Welm::Time::FromTimeT(1'000'000));
  const std::pair<const char*, time_t> kCases[] = {
      {"Expires=Wed, 21 Oct 2026 07:28:00 GMT", 1792567680},
      {"Expires=Wed, 21-Oct-2026 07:28:00 GMT", 1792567680},
      {"Max-Age=60; Expires=Wed, 21 Oct 2026 07:28:00 GMT", 1'000'060},
      {"Max-Age=0", 1'000'000},
      {"Max-Age=9223372036854775807", 1'000'000 + 400 * 86'400},
      {"Expires=Wed, 21-Oct-999999999 07:28:00 GMT", 0},
      {"Max-Age=soon", 0},
  };
  for (const auto& [attributes, expiry] : kCases) {
    CHttpRequest request = Get();
    request.EnableResponseHeaders();
    request.SetReply({.headerLines = {std::string("Set-Cookie: sid=abc; ") + attributes}});
    std::map<Welm::CStringT, HttpCookieItem> cookies;
    request.ParseSetCookie({"sid"}, cookies);
    EXPECT_EQ(cookies["sid"].expiry.ToTimeT(), expiry) << attributes;
  }
}

TEST(Request, TheClientIntroducesItself) {
  Welm::ClearPolicy(45);
  const std::string plain = GetHttpUserAgent();
  EXPECT_THAT(plain, testing::MatchesRegex("Mozilla/5.0 \\(QURO.Mac [^\" ]+ x64\\)"));
  Welm::SetPolicy(45, "Kiosk");
  EXPECT_EQ(GetHttpUserAgent(), plain.substr(0, plain.size() - 1) + " Kiosk)");
  Welm::ClearPolicy(45);
}

TEST(Request, TypesDecideOnWarningsAndFreshConnections) {
  EXPECT_TRUE(Get(5).GetRequestInfo().freshConnection);
  EXPECT_FALSE(Get(7).GetRequestInfo().freshConnection);
  EXPECT_TRUE(Get(7).IsCertWarningAllowed());
  EXPECT_FALSE(Get(22).IsCertWarningAllowed());
  CHttpRequest typed = Get(888);
  EXPECT_TRUE(typed.IsCertWarningAllowed());
  typed.SetTypedRequestId(14);
  EXPECT_FALSE(typed.IsCertWarningAllowed());
}

}  // namespace
