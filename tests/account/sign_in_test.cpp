// How users sign in, and what the host hears of it.
#include "tests/account/accounts.h"

namespace {

const std::string kKeys =
    "08002a279a04090a0371616b12026b319a040b0a0471616b7412033630309a040a0a04"
    "7173616b12027331";

}  // namespace

TEST_F(Accounts, ShowTheAddressOnlyToAServerThatAsksForIt) {
  web.On("/login", {.body = FromHex("08ee07")});
  ASSERT_TRUE(Login());
  EXPECT_THAT(HearUntil("OnLoginReplyHandled"),
              ElementsAre("OnRequestIssue(4, 1006)", "OnUserInfoRecordChanged()",
                          "OnLoginResult(1006)", "OnLoginReplyHandled()"));

  const auto attempts = web.Requests("/login");
  ASSERT_EQ(attempts.size(), 2u);
  EXPECT_EQ(attempts[0].target, "/login?stype=100");
  EXPECT_EQ(attempts[0].Field("hemail"),
            "b7e0d8372a47f54bbefeb251ab9ac1e9e6b2d1983263de10196101be3961ed23");
  EXPECT_EQ(attempts[0].Field("email"), "");
  EXPECT_EQ(attempts[0].Header("Cookie").find("qak"), std::string::npos);
  EXPECT_EQ(attempts[1].Field("hemail"), "");
  EXPECT_EQ(attempts[1].Field("email"), "Ann.Lee@Example.com");
  for (const auto& attempt : attempts) EXPECT_EQ(keys.Unseal(attempt, "password"), "pw");
}

TEST_F(Accounts, HearWhatCameOfASignIn) {
  const struct {
    std::string reply;
    std::vector<std::string> heard;
  } kCases[] = {
      {kKeys,
       {"OnAccessKeyResult(0)", "OnAccessKeyChanged(0, s1, 600)", "OnUserInfoRecordChanged()",
        "OnLoginResult(0)", "OnLoginReplyHandled()"}},
      {kKeys + "4001",
       {"OnAccessKeyResult(0)", "OnAccessKeyChanged(0, s1, 600)", "OnUserInfoRecordChanged()",
        "OnLoginResult(407)", "OnReplyFlag(0)"}},
      {"08d90f",
       {"OnRequestIssue(4, 2009)", "OnUserInfoRecordChanged()", "OnLoginResult(2009)",
        "OnLoginReplyHandled()"}},
      {"ff", {"OnLoginResult(100)", "OnRequestIssue(5, 200)"}},
  };
  for (const auto& c : kCases) {
    web.On("/login", {.body = FromHex(c.reply)});
    ASSERT_TRUE(Login());
    EXPECT_EQ(HearUntil(c.heard.back().substr(0, 14)), c.heard) << c.reply;
  }
  web.On("/login", {.status = 503});
  ASSERT_TRUE(Login());
  EXPECT_THAT(HearUntil("OnRequestIssue"),
              ElementsAre("OnLoginResult(100000503)", "OnRequestIssue(4, 503)"));
}
