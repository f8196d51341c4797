// What only the product's servers can read.
#include "requests/private_texts.h"

#include <gtest/gtest.h>

#include "requests/draft.h"
#include "tests/support/session_key_pair.h"
#include "tests/support/started_host.h"
#include "tests/support/web_service.h"

namespace {

struct PrivateTexts : StartedHost {
  ReceivedRequest SignIn() {
    CNVWebServiceContext context;
    context.m_memos = &memos;
    const auto request =
        Post(context, web.Url(), "login").Secret("password", "pa ss").Secret("token", "").Finish();
    EXPECT_TRUE(request && request->PerformSync());
    return web.Requests().back();
  }
  SessionKeyPair keys;
  SessionMemos memos;
  WebService web;
};

TEST_F(PrivateTexts, ReachTheServerSealed) {
  web.On("", ScriptedReply{});
  Welm::SetDeploymentForTesting(keys.AddTo("{}"));
  const ReceivedRequest received = SignIn();
  EXPECT_EQ(keys.Unseal(received, "password"), "pa ss");
  EXPECT_EQ(received.body.find("pa ss"), received.body.npos);
  EXPECT_EQ(received.body.find("token"), received.body.npos);

  Welm::SetDeploymentForTesting("{}");
  EXPECT_EQ(SignIn().body.find("password"), received.body.npos) << "without a key it stays here";
}

TEST_F(PrivateTexts, ComeBackOnlyUnderTheirKey) {
  const Welm::CSensitiveStringT key(std::string(32, 'k')), other(std::string(32, 'o'));
  const Welm::CStringT sealed = Seal("token", key);
  EXPECT_EQ(Unseal(sealed, key).View(), "token");
  EXPECT_TRUE(Unseal(sealed, other).IsEmpty());
  EXPECT_TRUE(Unseal("token", key).IsEmpty());
  EXPECT_TRUE(Unseal("", key).IsEmpty());
}

TEST_F(PrivateTexts, HashAnAddressInAnyCase) {
  const Welm::CStringT hash = "b7e0d8372a47f54bbefeb251ab9ac1e9e6b2d1983263de10196101be3961ed23";
  EXPECT_EQ(HashOfEmail("Ann.Lee@Example.com"), hash);
  EXPECT_EQ(HashOfEmail("ann.lee@example.com"), hash);
}

}  // namespace
