// Where a company's users sign in, and what other services say about them.
#include "tests/account/accounts.h"

namespace {

struct Lookups : Accounts {
  Welm::CStringT id;
};

}  // namespace

TEST_F(Lookups, AskTheAccountsOwnServer) {
  Response route, answer;
  answer.set_result(0);
  answer.set_ssovanityurl("acme.example");
  WebService home;
  route.mutable_serverdomain()->set_webdomain("127.0.0.1:" + std::to_string(home.Port()));
  for (WebService* service : {&home, &web}) {
    service->On("/qssourl", {.body = answer.SerializeAsString()});
  }
  web.InTurn("/routewebdm", {{.status = 404}, {.body = route.SerializeAsString()}});

  EXPECT_FALSE(api.QuerySSOVanityURL("", id));
  for (const WebService* asked : {&web, &home}) {
    ASSERT_TRUE(api.QuerySSOVanityURL("Ann.Lee@Example.com", id));
    EXPECT_THAT(HearUntil("OnQuerySSOVanityURL"),
                ElementsAre("OnQuerySSOVanityURL(0, acme.example)"));
    EXPECT_NE(host.lastId, id);
    ASSERT_EQ(asked->Requests("/qssourl").size(), 1u);
    EXPECT_EQ(asked->Requests("/qssourl")[0].Field("email"), "Ann.Lee@Example.com");
  }
  EXPECT_EQ(web.Requests("/routewebdm")[0].Field("email"), "");
}

TEST_F(Lookups, EndWhenTheServerCannotBeFound) {
  web.InTurn("/routewebdm", {{.status = 500}, {.body = "\xff"}});
  for (const char* code : {"100000500", "100"}) {
    ASSERT_TRUE(api.QuerySSOVanityURL("a@b.example", id));
    EXPECT_THAT(HearUntil("OnQuerySSOVanityURL"),
                ElementsAre("OnQuerySSOVanityURL(" + std::string(code) + ", )"));
    EXPECT_EQ(host.lastId, id);
  }
  EXPECT_THAT(web.Requests("/qssourl"), IsEmpty());
}

TEST_F(Lookups, ExchangeTheCodeOfAnotherService) {
  Response reply;
  reply.set_result(0);
  for (const auto& [key, value] :
       {std::pair("oauth_access_token", "t"), {"oauth_user_exists", "0"}}) {
    auto& option = *reply.add_keyvaloptions54();
    option.set_key(key);
    option.set_val(value);
  }
  web.On("/get_user_info", {.body = reply.SerializeAsString()});
  NV_webservice::OAuthLoginParams_s params{.accessToken = "secret", .snsType = 5, .code = "c"};
  EXPECT_FALSE(api.RequestOAuthTokenWithCode(params, id));
  params.snsType = 27;
  for (const char* sent : {"", "secret"}) {
    ASSERT_TRUE(api.RequestOAuthTokenWithCode(params, id));
    EXPECT_THAT(HearUntil("OnRequestOAuthTokenWithCode"),
                ElementsAre("OnRequestOAuthTokenWithCode(0, t, 1)"));
    EXPECT_EQ(keys.Unseal(web.Requests("/get_user_info").back(), "accesstoken"), sent);
    params.encryptAccessToken = 1;
  }
}

TEST_F(Lookups, VerifiersAndChallengesBelongTogether) {
  Welm::CSensitiveStringT verifier, other;
  Welm::CStringT challenge, escaped, random;
  ASSERT_TRUE(api.GenerateCodeVerifierAndChallenge(verifier, challenge, escaped));
  ASSERT_TRUE(api.GenerateCodeVerifierAndChallenge(other, random, escaped));
  EXPECT_EQ(verifier.GetLength(), 64u);
  EXPECT_FALSE(verifier == other);
  EXPECT_EQ(challenge.size(), 44u);
  ASSERT_TRUE(api.GenerateRandomUrlSafeString(random, 43));
  EXPECT_EQ(random.size(), 43u);
  EXPECT_EQ(random.find_first_of("+/="), random.npos);
}
