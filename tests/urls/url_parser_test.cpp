#include "httprequest/url_parser.h"

#include <gmock/gmock.h>

using namespace NV_webservice::httprequest;
using testing::ElementsAre;
using testing::Pair;

TEST(UrlParser, GivesThePartsAsTheyStand) {
  UrlParser parser;
  ASSERT_EQ(parser.SetURL("https://me:pw@h.example:8443/a%20b?q=1#end"), 0);
  EXPECT_EQ(parser.GetScheme() + "|" + parser.GetUser() + "|" + parser.GetPassword() + "|" +
                parser.GetHost() + "|" + parser.GetPort() + "|" + parser.GetPath() + "|" +
                parser.GetQuery() + "|" + parser.GetFragment() + "|" + parser.GetOptions(),
            "https|me|pw|h.example|8443|/a%20b|q=1|end|");
  EXPECT_NE(parser.SetURL("https://"), 0);
  parser.Reset();
  EXPECT_EQ(parser.GetURL() + parser.GetHost() + parser.GetPath() + parser.GetQuery(), "/");
}

TEST(UrlParser, ReadsTheQuery) {
  UrlParser parser;
  QueryParams params;
  parser.SetURL("https://h.example/?a=1&b=x%20y&a=2&=v&c&d=e=f&g=a+b%2Bc");
  parser.GetQueryParams(params);
  EXPECT_THAT(params, ElementsAre(Pair("a", "1"), Pair("b", "x%20y"), Pair("d", "e=f"),
                                  Pair("g", "a+b%2Bc")));
  parser.GetDecodedQueryParams(params, false);
  EXPECT_EQ(params["b"] + params["g"], "x ya+b+c");
  parser.GetDecodedQueryParams(params, true);
  EXPECT_EQ(params["g"], "a b c");

  parser.SetURL("https://h.example/");
  parser.GetDecodedQueryParams(params, true);
  EXPECT_EQ(params.size(), 4u) << "no query changes nothing";
  parser.SetURL("https://h.example/?a");
  parser.GetQueryParams(params);
  EXPECT_TRUE(params.empty());
}

TEST(UrlParser, ComposesAUrl) {
  UrlParser parser;
  EXPECT_EQ(parser.SetURLParts({.scheme = "https",
                                .port = "8443",
                                .host = "h.example",
                                .path = "/a/b",
                                .escapeQuery = true,
                                .query = {{"type", "a b&c"}, {"empty", ""}, {"z", "1"}}}),
            0);
  EXPECT_EQ(parser.GetURL(), "https://h.example:8443/a/b?type=a%20b%26c&z=1");
  parser.AddQueryParam("x", "a%20b", false);
  EXPECT_EQ(parser.GetQuery(), "type=a%20b%26c&z=1&x=a%20b");
  UrlParts refused;
  refused.port = "none";
  refused.path = "/c";
  EXPECT_NE(parser.SetURLParts(refused), 0);
  EXPECT_EQ(parser.GetPath(), "/a/b") << "a refused part ends the change";
}

TEST(UrlParser, IsClosedByAnEmptyUrl) {
  UrlParser parser;
  parser.SetURL("https://h.example/?a=1");
  EXPECT_EQ(parser.SetURL(""), -1);
  EXPECT_EQ(parser.SetURL("https://h.example/"), -1);
  EXPECT_EQ(parser.SetURLParts({}), -1);
  parser.AddQueryParam("a", "1", true);
  parser.Reset();
  EXPECT_EQ(parser.GetURL() + parser.GetQuery(), "");
}

TEST(UrlParser, IsFreedByItsLastOwner) {
  auto* parser = new UrlParser;  // the sanitizer tells when it isn't freed
  parser->add_ref();
  EXPECT_EQ(parser->query_interface(0xD2714AE1), parser->query_interface(0x17034D58D));
  EXPECT_EQ(parser->query_interface(1), nullptr);
  EXPECT_EQ(parser->add_ref(), 2);
  EXPECT_EQ(parser->release(), 1);
  EXPECT_EQ(parser->release(), 0);
}
