#include <gmock/gmock.h>
#include <profile.pb.h>

#include "qWebService/hub.h"
#include "tests/support/started_host.h"
#include "tests/support/web_service.h"

using testing::ElementsAre;
using Welm::CStringT;

namespace {

struct LinkTest : StartedHost {
  LinkTest() { hub.SetWebDomain("https://w.example"); }

  /// The kind, or 0 for a link that isn't the product's.
  int KindOf(const CStringT& url) {
    int32_t kind = 0;
    const bool isOwn = hub.GetWebLinkKind(url, kind);
    EXPECT_EQ(isOwn, kind != 0) << url;
    return kind;
  }

  /// The pattern comes with a sign-in.
  struct Hub : CNVWebService {
    using HubCore::user;
  } hub;
};

}  // namespace

TEST_F(LinkTest, OpenInTheClientByKind) {
  hub.SetLinkHostURL("https://Links.example/x");
  const std::pair<const char*, int> kCases[] = {
      {"", 0},
      {"https://links.EXAMPLE/anything", 1},
      {"https://w.example/Clips/1", 2},
      {"https://W.example/clips", 2},
      {"https://other.example/clips", 0},
      {"https://w.example/clipses", 0},
      {"https://w.example/router?page=%68ome", 3},
      {"https://w.example/router?page=%68ome&page=x", 0},
      {"https://w.example/router?page=x&page=HOME", 3},
      {"https://w.example/router?Page=home", 0},
      {"https://w.example/router", 0},
  };
  for (const auto& [url, kind] : kCases) EXPECT_EQ(KindOf(url), kind) << url;
}

TEST_F(LinkTest, MayFollowAPatternOfAnyLength) {
  const CStringT longUrl = "https://x.example/" + CStringT(100'000, 'a');
  hub.user.linkPattern = "https://x\\.example/.*";
  EXPECT_EQ(KindOf(longUrl), 5);
  hub.user.linkPattern = "x\\.example/a";
  EXPECT_EQ(KindOf("https://x.example/a"), 5);
  EXPECT_EQ(KindOf("https://x.example/ab"), 0) << "something follows the match";

  hub.user.linkPattern = "x\\.example/(?!b).*";  // needs a matcher that looks ahead
  EXPECT_EQ(KindOf("https://x.example/a"), 5);
  EXPECT_EQ(KindOf("https://x.example/b"), 0);
  EXPECT_EQ(KindOf(longUrl), 5);
  hub.user.linkPattern = "(?!b)(a|aa)+$";
  EXPECT_EQ(KindOf(longUrl + "b"), 0) << "it would take for ever";
  hub.user.linkPattern = "(";
  EXPECT_EQ(KindOf("https://x.example/a"), 0);
}

TEST_F(LinkTest, OfMeetingsCarryCommandsAndApps) {
  const CStringT id(22, 'Z');
  EXPECT_TRUE(hub.IsJsAppURL("https://w.example/j/1/js/" + id));
  EXPECT_FALSE(hub.IsJsAppURL("https://w.example/j/1/js/" + id + "a"));
  EXPECT_FALSE(hub.IsJsAppURL("https://w.example/j/1/js/" + id + "/x"));
  EXPECT_FALSE(hub.IsJsAppURL("https://other.example/j/1/js/" + id));

  EXPECT_TRUE(hub.CheckURLCommand("https://w.example/j/123"));
  EXPECT_FALSE(hub.CheckURLCommand("https://w.example/j/x"));
  EXPECT_FALSE(hub.CheckURLCommand("https://other.example/j/123"));

  const auto toolkit = hub.CreateUrlCmdToolkit();
  CStringT url;
  ASSERT_TRUE(toolkit->BuildJoinURLForNumber(5, 0, url, 0));
  EXPECT_EQ(url, "https://w.example/j/5");
}

TEST_F(LinkTest, FindPatternsInTexts) {
  std::vector<CStringT> found;
  EXPECT_TRUE(hub.RegexFindAll("a1b22", "[a-z]([0-9]+)", found, 1));
  EXPECT_THAT(found, ElementsAre("1", "22"));
  EXPECT_FALSE(hub.RegexFindAll("a1b22", "[a-z]([0-9]+)", found, 2));
  EXPECT_TRUE(found.empty());
  EXPECT_TRUE(hub.RegexFindAll("a1b22", "[a-z]([0-9]+)", found, 0));
  EXPECT_THAT(found, ElementsAre("a1", "b22"));
  EXPECT_FALSE(hub.RegexFindAll("ab", "(a)|b", found, 1)) << "the second match has no such part";
  EXPECT_TRUE(hub.RegexFindAll("ab", "(x*)", found, 1)) << "and an empty one ends the walk";
  EXPECT_THAT(found, ElementsAre(""));

  EXPECT_TRUE(hub.RegexMatch("xyz", "y"));
  EXPECT_FALSE(hub.RegexMatch("xyz", "("));
  EXPECT_FALSE(hub.RegexFindAll("(", "(", found, 0));
}

TEST_F(LinkTest, NameTagsAndCodesAreRead) {
  com::norvane::webapp::proto::NameTag message;
  message.set_name("Ann");
  NameTagInfo_s tag;
  tag.desc = "old";
  EXPECT_TRUE(hub.ParseNameTag(message.SerializeAsString(), tag));
  EXPECT_EQ(tag.name + "|" + tag.desc, "Ann|");
  Welm::CStringT bytes;
  EXPECT_TRUE(hub.SerializeNameTag(tag, bytes));
  EXPECT_EQ(bytes, message.SerializeAsString());
  EXPECT_FALSE(hub.ParseNameTag("", tag));
  EXPECT_EQ(tag.name, "");
  EXPECT_FALSE(hub.ParseNameTag("\x0A\x7F", tag));

  char text[45] = "untouched";
  int length = -1;
  EXPECT_EQ(hub.HmacSha256Base64("m", "", text, length), 0);
  EXPECT_STREQ(text, "untouched");
  // RFC 4231, the second test case.
  EXPECT_EQ(hub.HmacSha256Base64("what do ya want for nothing?", "Jefe", text, length), 1);
  EXPECT_STREQ(text, "W9zBRr9gdU5qBCQmCJV1x1oAPwidJzmDnexYuWTsOEM=");
  EXPECT_EQ(length, 44);
}

TEST_F(LinkTest, RawRequestsReachOnlyTrustedServers) {
  WebService trusted;
  WebService foreign({.foreign_authority = true});
  trusted.On("", {.body = "hello"});
  foreign.On("", {.body = "secret"});
  const CStringT lines[] = {"X-One: 1", "", "X-Two: 2"};
  CStringT reply;
  EXPECT_EQ(hub.SendRawRequestSync(trusted.Url("/a"), lines, 3, "body", reply), 1);
  EXPECT_EQ(reply, "hello");
  const ReceivedRequest received = trusted.Requests().at(0);
  EXPECT_EQ(received.method + " " + received.body, "POST body");
  EXPECT_EQ(received.Header("X-One") + received.Header("X-Two"), "12");

  EXPECT_EQ(hub.SendRawRequestSync(foreign.Url("/a"), lines, 3, "", reply), 0);
  EXPECT_TRUE(foreign.Requests().empty());
  EXPECT_EQ(reply, "hello");
  EXPECT_EQ(hub.SendRawRequestSync("", nullptr, 0, "", reply), 0);
  EXPECT_EQ(hub.SendRawRequestSync(trusted.Url("/a"), nullptr, 1, "", reply), 0);
}
