#include <gtest/gtest.h>

#include "crypto/crypto_util_imp.h"
#include "platform/deployment.h"
#include "platform/time.h"
#include "tests/crypto/openssl_command.h"
#include "tests/crypto/people.h"

using NV_webservice::QuroCryptoUtilImp;
using Welm::CStringT;
using Welm::Time;
using Welm::TimeDelta;

class Peer : public testing::Test {
 protected:
  void SetUp() override {
    SetPeerDeployment();
    m_alice.Load(m_own, m_authority.certificate);
  }
  void TearDown() override {
    Time::SetClockForTesting({});
    Welm::SetDeploymentForTesting("{}");
  }

  /// Whether Alice accepts the certificate as that of the identity.
  bool Accepts(const CStringT& certificate, const CStringT& identity) {
    CStringT secret;
    return m_own.DerivePeerSharedSecret(certificate, identity, secret);
  }

  const Authority m_authority;
  const Person m_alice{m_authority, "alice@x"}, m_bob{m_authority, "bob@x"};
  QuroCryptoUtilImp m_own;
  CStringT m_encrypted, m_signature, m_text, m_secret, m_peerSecret;
};

TEST_F(Peer, CertificatesAreChecked) {
  EXPECT_TRUE(Accepts(m_bob.certificate, "bob@x"));
  EXPECT_TRUE(Accepts(Body(m_authority.Issue(m_bob.request)), "bob@x")) << "broken into lines";
  EXPECT_FALSE(Accepts(m_bob.certificate, "bob@"));
  EXPECT_FALSE(Accepts(m_bob.certificate, "bob@x.example"));
  EXPECT_FALSE(Accepts(m_bob.certificate, "bob@x.xmpp.gov.example")) << "the other cloud's issuer";
  EXPECT_FALSE(Accepts(m_bob.certificate, ""));

  const Person impostor(m_authority, CStringT("bob@x\0.evil", 11));
  EXPECT_FALSE(Accepts(impostor.certificate, "bob@x")) << "his name goes on";

  const Authority sameName;
  EXPECT_FALSE(Accepts(Person(sameName, "bob@x").certificate, "bob@x")) << "another key";

  const Authority otherName("*.other.example");
  QuroCryptoUtilImp trusting;
  m_alice.Load(trusting, otherName.certificate);
  EXPECT_FALSE(
      trusting.DerivePeerSharedSecret(Person(otherName, "bob@x").certificate, "bob@x", m_secret))
      << "trusted, but for something else";

  Welm::SetDeploymentForTesting(std::string(R"({"peer_certificates": {"issuer": ")") + kIssuer +
                                "\"}}");
  EXPECT_TRUE(Accepts(m_bob.certificate, "bob@x")) << "there is but one cloud";
  Welm::SetDeploymentForTesting("{}");
  EXPECT_FALSE(Accepts(m_bob.certificate, "bob@x")) << "nobody is expected";
}

TEST_F(Peer, EachCloudHasItsIssuer) {
  const Authority government(kGovernmentIssuer);
  const CStringT identity = "carol@xmpp.gov.example";
  const Person carol(government, identity);
  QuroCryptoUtilImp util;
  m_alice.Load(util, government.certificate);
  EXPECT_TRUE(util.DerivePeerSharedSecret(carol.certificate, identity, m_secret));
}

TEST_F(Peer, AnIntermediateMayBeTrustedAlone) {
  const Authority root("Root"), intermediate(kIssuer, &root);
  QuroCryptoUtilImp util;
  m_alice.Load(util, intermediate.certificate);
  EXPECT_TRUE(
      util.DerivePeerSharedSecret(Person(intermediate, "bob@x").certificate, "bob@x", m_secret));
}

TEST_F(Peer, AClockMayBeAnHourBehind) {
  const auto setClock = [](Time now) { Time::SetClockForTesting([now] { return now; }); };
  const Time issued = Time::Now() + TimeDelta::FromSeconds(86400);
  setClock(issued);
  const Person bob(m_authority, "bob@x");
  constexpr int64_t kYear = 365 * 86400;
  const struct {
    int64_t age;  // of the certificate, in seconds, by Alice's clock
    bool accepted;
  } cases[] = {{-3600, true}, {-3601, false}, {kYear - 3601, true}, {kYear - 3600, false}};
  for (const auto& c : cases) {
    setClock(issued + TimeDelta::FromSeconds(c.age));
    EXPECT_EQ(Accepts(bob.certificate, "bob@x"), c.accepted) << c.age;
  }
}

TEST_F(Peer, MessagesBothWays) {
  for (const int kind : {1, 2}) {
    const Person carol(m_authority, "carol@x", kind), dave(m_authority, "dave@x", kind);
    QuroCryptoUtilImp carols, daves;
    carol.Load(carols, m_authority.certificate);
    dave.Load(daves, m_authority.certificate);

    ASSERT_TRUE(carols.EncryptAndSignForPeer(dave.certificate, "dave@x", "hello", m_encrypted,
                                             m_signature, m_secret));
    ASSERT_TRUE(daves.VerifyAndDecryptFromPeer(carol.certificate, "carol@x", m_encrypted,
                                               m_signature, m_text, m_peerSecret));
    EXPECT_EQ(m_text, "hello");
    EXPECT_EQ(m_secret, m_peerSecret);
    EXPECT_EQ(m_secret.size(), kind == 1 ? 66u : 0u);
    EXPECT_EQ(daves.DecryptWithSharedSecret(m_encrypted, m_secret, m_text), kind == 1);
    EXPECT_EQ(daves.DerivePeerSharedSecret(carol.certificate, "carol@x", m_secret), kind == 1);

    CStringT changed = m_encrypted;
    changed[3] ^= 1;
    EXPECT_FALSE(daves.VerifyAndDecryptFromPeer(carol.certificate, "carol@x", changed, m_signature,
                                                m_text, m_peerSecret));
    EXPECT_EQ(m_text, "");
    EXPECT_FALSE(daves.VerifyAndDecryptFromPeer(dave.certificate, "dave@x", m_encrypted,
                                                m_signature, m_text, m_peerSecret))
        << "signed by somebody else";

    if (kind == 1) continue;
    const CStringT longest(214, 'x');  // what RSA-OAEP takes with a key of 2048 bits
    EXPECT_TRUE(carols.EncryptAndSignForPeer(dave.certificate, "dave@x", longest, m_encrypted,
                                             m_signature, m_secret));
    EXPECT_FALSE(carols.EncryptAndSignForPeer(dave.certificate, "dave@x", longest + "x",
                                              m_encrypted, m_signature, m_secret));
  }
}

TEST_F(Peer, SharedSecretsAreReadableForTheCommand) {
  const std::string secret = Counting(66);
  const auto encrypt = [&](size_t length, const std::string& under) {
    return m_own.EncryptWithSharedSecret(std::string(length, 'x'), under, m_encrypted);
  };
  ASSERT_TRUE(encrypt(1007, secret));
  ASSERT_EQ(m_encrypted.size(), 1008u);
  EXPECT_TRUE(m_own.DecryptWithSharedSecret(m_encrypted, secret, m_text));
  OpensslCommand openssl;
  openssl.Put("in", m_encrypted);
  ASSERT_TRUE(
      openssl.Run("enc -d -aes-256-cbc -in in -out out -K "
                  "000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f -iv "
                  "202122232425262728292a2b2c2d2e2f"));
  EXPECT_EQ(openssl.Get("out"), m_text);

  EXPECT_TRUE(encrypt(1008, secret));
  EXPECT_FALSE(m_own.DecryptWithSharedSecret(m_encrypted, secret, m_text)) << "no room for it";
  EXPECT_TRUE(encrypt(4081, secret));
  EXPECT_FALSE(encrypt(4082, secret));
  EXPECT_TRUE(encrypt(5, secret.substr(0, 48)));
  EXPECT_FALSE(encrypt(5, secret.substr(0, 47)));
  EXPECT_FALSE(encrypt(0, secret));
}
