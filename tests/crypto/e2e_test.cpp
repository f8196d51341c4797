#include <gtest/gtest.h>

#include "crypto/core/hashes.h"
#include "crypto/crypto_util_imp.h"
#include "platform/deployment.h"
#include "tests/crypto/openssl_command.h"
#include "tests/crypto/people.h"

using NV_webservice::E2EDataKeyInfo;
using NV_webservice::E2EDataRecord;
using NV_webservice::E2EMessageKeyInfo;
using NV_webservice::E2EMessageRecord;
using NV_webservice::QuroCryptoUtilImp;
using Welm::CStringT;

namespace {

/// Whatever other clients have encrypted is opened with these.
E2EMessageKeyInfo KnownMessage() {
  return {.roundBase = 7,
          .numberA = "3",
          .senderIdentity = "ann@x",
          .senderCertificate = "CS",
          .numberB = "5",
          .receiverCertificate = "CR",
          .receiverIdentity = "bob@x",
          .contextPrefix = "p",
          .contextSuffix = "s"};
}

E2EDataKeyInfo KnownItem() {
  return {.roundBase = 7,
          .senderIdentity = "alice@x",
          .senderCertificate = "CERT",
          .itemSeed = "iseed",
          .itemTag = "tag",
          .itemKey = "ikey"};
}

/// The chain of rounds, written out.
CStringT Chain(const CStringT& key, CStringT value, int rounds) {
  while (rounds-- > 0) value = crypto::HmacSha256(value, key);
  return value;
}

}  // namespace

class E2E : public testing::Test {
 protected:
  void SetUp() override {
    SetPeerDeployment();
    m_alice.Load(m_alices, m_authority.certificate);
    m_bob.Load(m_bobs, m_authority.certificate);
  }
  void TearDown() override { Welm::SetDeploymentForTesting("{}"); }

  E2EMessageKeyInfo FromAliceToBob() const {
    E2EMessageKeyInfo info = KnownMessage();
    info.senderIdentity = m_alice.identity;
    info.senderCertificate = m_alice.certificate;
    info.receiverIdentity = m_bob.identity;
    info.receiverCertificate = m_bob.certificate;
    return info;
  }
  E2EDataKeyInfo AlicesItem() const {
    E2EDataKeyInfo info = KnownItem();
    info.senderCertificate = m_alice.certificate;
    return info;
  }
  static E2EDataKeyInfo ForGroup(E2EDataKeyInfo info) {
    info.groupKind = 1;
    info.groupSecret = "c2VjcmV0";
    info.groupSeed = "gseed";
    info.groupTag = "gtag";
    return info;
  }

  const Authority m_authority;
  const Person m_alice{m_authority, "alice@x"}, m_bob{m_authority, "bob@x"};
  QuroCryptoUtilImp m_alices, m_bobs;
};

TEST(E2EKeys, AreDerivedAsOtherClientsDeriveThem) {
  QuroCryptoUtilImp util;
  CStringT key, iv;
  ASSERT_TRUE(util.DeriveE2EKey(KnownItem(), key, iv, true));
  EXPECT_EQ(crypto::ToHex(key), "b8f7b376b02ad0578f022c84acc7a3bcf0955239f97986378b42e8cbbfedd6c0");
  EXPECT_EQ(iv.size(), 16u);

  // Variant 1 puts a chain in between; its digest decides on the rounds: 7 + 4.
  E2EDataKeyInfo variant = KnownItem();
  variant.variant = 1;
  variant.variantKey = "vkey";
  variant.variantSeed = "vseed";
  int rest = 0;
  for (const unsigned char byte : crypto::Sha256("alice@xvkeytag")) rest = (rest * 256 + byte) % 7;
  ASSERT_TRUE(util.DeriveE2EKey(variant, key, iv, false));
  EXPECT_EQ(key, Chain(Chain(Chain("vkey", "alice@xtagCERT", 7 + rest), "vseed", 7 + rest), "iseed",
                       7 + rest));

  E2EDataKeyInfo group = KnownItem();
  group.groupKind = 1;
  group.groupSecret = "c2VjcmV0";
  group.groupSeed = "gseed";
  ASSERT_TRUE(util.DeriveE2EKey(group, key, iv, false));
  EXPECT_EQ(key, Chain(Chain("alice@x", "gseed", 50), "secret", 50));
  group.groupKind = 2;
  EXPECT_FALSE(util.DeriveE2EKey(group, key, iv, false));
}

TEST(E2EKeys, EveryIngredientIsNeeded) {
  QuroCryptoUtilImp util;
  CStringT key, iv;
  const std::function<void(E2EDataKeyInfo&)> changes[] = {
      [](auto& info) { info.roundBase = 0; },
      [](auto& info) { info.senderIdentity.clear(); },
      [](auto& info) { info.senderCertificate.clear(); },
      [](auto& info) { info.itemSeed.clear(); },
      [](auto& info) { info.itemTag.clear(); },
      [](auto& info) { info.itemKey.clear(); },
      [](auto& info) { info.variant = 1; },
      [](auto& info) { info.variant = 2; },
  };
  for (const auto& change : changes) {
    E2EDataKeyInfo info = KnownItem();
    change(info);
    EXPECT_FALSE(util.DeriveE2EKey(info, key, iv, false)) << &change - changes;
  }
}

TEST(E2EMessages, OpenWhatOtherClientsHaveSealed) {
  QuroCryptoUtilImp util;
  E2EMessageRecord record;
  record.sharedSecret = Counting(66);
  record.iv = Counting(16);
  record.ciphertext = Hex("dca0dc4ea91318b65a378b82e2b50c44");
  EXPECT_FALSE(util.DecryptE2EMessage(KnownMessage(), record)) << "without a context";
  ASSERT_TRUE(util.InitCertContext(1, {}));
  ASSERT_TRUE(util.DecryptE2EMessage(KnownMessage(), record));
  EXPECT_EQ(record.plaintext, "hi");
}

TEST(E2EMessages, RoundsWrapAround) {
  const struct {
    uint32_t base;
    const char *a, *b;
    int rounds;
  } cases[] = {
      {7, "3", "5", 8},
      {7, "-3", "5", 6},
      {1000, "9223372036854775807", "2", 998},
      {7, "no number", "5", 12},
  };
  QuroCryptoUtilImp util;
  ASSERT_TRUE(util.InitCertContext(1, {}));
  for (const auto& c : cases) {
    E2EMessageKeyInfo info = KnownMessage();
    info.roundBase = c.base;
    info.numberA = c.a;
    info.numberB = c.b;
    E2EMessageRecord record{.sharedSecret = "secret", .plaintext = "hello"};
    ASSERT_TRUE(util.EncryptE2EMessage(info, record));
    const CStringT key =
        Chain(Chain(crypto::Sha256("CSCR"), "pann@xbob@xs", c.rounds), "secret", c.rounds);
    CStringT text;
    EXPECT_TRUE(
        util.AES256_Decode(record.ciphertext, key, record.iv, text, 0, Welm::EncryptAlg::Cbc));
    EXPECT_EQ(text, "hello") << c.rounds;
  }
}

TEST_F(E2E, MessagesBetweenTwoDevices) {
  const E2EMessageKeyInfo info = FromAliceToBob();
  E2EMessageRecord sent{.plaintext = "hello"};
  ASSERT_TRUE(m_alices.EncryptE2EMessage(info, sent));

  E2EMessageRecord received{.iv = sent.iv, .ciphertext = sent.ciphertext};
  ASSERT_TRUE(m_bobs.DecryptE2EMessage(info, received));
  EXPECT_EQ(received.plaintext, "hello");
  EXPECT_EQ(received.sharedSecret, sent.sharedSecret);

  E2EMessageKeyInfo changed = info;
  changed.contextSuffix = "t";
  received.plaintext.clear();
  m_bobs.DecryptE2EMessage(changed, received);
  EXPECT_NE(received.plaintext, "hello");
}

TEST_F(E2E, MessagesForAnotherKeyOfTheReceiver) {
  E2EMessageKeyInfo info = FromAliceToBob();
  E2EMessageRecord sent{.plaintext = "hello"};
  ASSERT_TRUE(m_alices.EncryptE2EMessage(info, sent));

  // Carol's device has Bob's old key, too.
  QuroCryptoUtilImp carols;
  Person(m_authority, "carol@x").Load(carols, m_authority.certificate);
  const auto open = [&] {
    E2EMessageRecord received{.iv = sent.iv, .ciphertext = sent.ciphertext};
    return carols.DecryptE2EMessage(info, received) && received.plaintext == "hello";
  };
  EXPECT_FALSE(open());
  info.receiverPrivateKey = m_bob.key;
  info.receiverPassPhrase = "wrong";
  EXPECT_FALSE(open());
  info.receiverPassPhrase = kPassPhrase;
  EXPECT_TRUE(open()) << "the wrong pass phrase has spoilt nothing";
  info.receiverPrivateKey = "not read again";
  EXPECT_TRUE(open());
  carols.ReleaseCertContext();
  ASSERT_TRUE(carols.InitCertContext(1, {m_authority.certificate}));
  EXPECT_FALSE(open());
}

TEST_F(E2E, DataForAReader) {
  const E2EDataKeyInfo info = AlicesItem();
  E2EDataRecord record{.plaintext = "data"};
  ASSERT_TRUE(m_alices.EncryptAndSignE2EData(info, record));
  EXPECT_EQ(record.groupCiphertext, "");

  const std::function<void(E2EDataRecord&)> harmless[] = {
      [](auto&) {},
      [](auto& changed) { changed.firstSignature.clear(); },
      [](auto& changed) { changed.secondSignature.clear(); },
  };
  for (const auto& change : harmless) {
    E2EDataRecord changed = record;
    change(changed);
    changed.plaintext.clear();
    EXPECT_TRUE(m_bobs.VerifyAndDecryptE2EData(info, changed));
    EXPECT_EQ(changed.plaintext, "data");
  }
  const std::function<void(E2EDataRecord&)> harmful[] = {
      [](auto& changed) { changed.ciphertext[0] ^= 1; },
      [](auto& changed) { changed.iv[0] ^= 1; },
      [](auto& changed) { changed.secondSignature = changed.firstSignature; },
      [](auto& changed) { changed.firstSignature = changed.secondSignature = ""; },
  };
  for (const auto& change : harmful) {
    E2EDataRecord changed = record;
    change(changed);
    EXPECT_FALSE(m_bobs.VerifyAndDecryptE2EData(info, changed)) << &change - harmful;
  }

  E2EDataKeyInfo claimed = info;
  claimed.senderIdentity = "carol@x";
  EXPECT_FALSE(m_bobs.VerifyAndDecryptE2EData(claimed, record));
  EXPECT_EQ(record.plaintext, "");
}

TEST_F(E2E, DataForAGroup) {
  E2EDataKeyInfo info = ForGroup(AlicesItem());
  E2EDataRecord both{.plaintext = "data"}, groupOnly = both;
  ASSERT_TRUE(m_alices.EncryptAndSignE2EData(info, both));
  EXPECT_NE(both.firstSignature, "");
  EXPECT_NE(both.secondSignature, "");
  info.groupOnly = 1;
  ASSERT_TRUE(m_alices.EncryptAndSignE2EData(info, groupOnly));
  EXPECT_EQ(groupOnly.ciphertext + groupOnly.iv + groupOnly.firstSignature, "");

  groupOnly.plaintext.clear();
  ASSERT_TRUE(m_bobs.VerifyAndDecryptE2EData(info, groupOnly));
  EXPECT_EQ(groupOnly.plaintext, "data");

  // The group's form goes first, whatever the other one is like.
  both.ciphertext = "no cipher text";
  both.plaintext.clear();
  ASSERT_TRUE(m_bobs.VerifyAndDecryptE2EData(info, both));
  EXPECT_EQ(both.plaintext, "data");

  info.groupKind = 2;
  EXPECT_FALSE(m_alices.EncryptAndSignE2EData(info, both));
  info = ForGroup(AlicesItem());
  info.groupTag.clear();
  EXPECT_FALSE(m_alices.EncryptAndSignE2EData(info, both));
}
