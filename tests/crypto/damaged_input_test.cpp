// Whatever comes from outside may be cut, changed or no such thing at all. None of it may be taken
// for the real one, and with the sanitizers on none of it may do any harm.
#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "crypto/crypto_util_imp.h"
#include "crypto/encodings.h"
#include "platform/deployment.h"
#include "tests/crypto/openssl_command.h"
#include "tests/crypto/people.h"

using crypto::ToBase64;
using NV_webservice::QuroCryptoUtilImp;
using Welm::CStringT;
using Welm::EncryptAlg;

namespace {

struct Reader {
  const char* name;
  std::string genuine;
  std::function<bool(const std::string&)> accepts;
  /// Every bit counts. Else a changed text may still be one of its kind, such as another key.
  bool isSealed = true;
};

std::string Der(const std::string& pem) {
  std::string bytes;
  EXPECT_TRUE(crypto::FromBase64(OneLine(pem), bytes));
  return bytes;
}

std::string Pem(const char* kind, const std::string& der) {
  return std::string("-----BEGIN ") + kind + "-----\n" + ToBase64(der) + "\n-----END " + kind +
         "-----\n";
}

void TryDamaged(const Reader& reader) {
  SCOPED_TRACE(reader.name);
  const std::string& genuine = reader.genuine;
  ASSERT_TRUE(reader.accepts(genuine));

  const size_t step = genuine.size() / 50 + 1;
  for (size_t length = 0; length < genuine.size(); length += step) {
    EXPECT_FALSE(reader.accepts(genuine.substr(0, length))) << "cut to " << length;
  }
  EXPECT_FALSE(reader.accepts(genuine.substr(0, genuine.size() - 1)));

  std::mt19937 random(1);
  for (size_t at = 0; at < genuine.size(); at += genuine.size() / 200 + 1) {
    std::string changed = genuine;
    changed[at] ^= char(1 << random() % 8);
    const bool accepted = reader.accepts(changed);
    EXPECT_FALSE(accepted && reader.isSealed) << "changed at " << at;
  }
  for (int i = 0; i < 100; ++i) {
    std::string noise(random() % (2 * genuine.size()), 0);
    for (char& byte : noise) byte = char(random());
    EXPECT_FALSE(reader.accepts(noise)) << "noise " << i;
  }
}

}  // namespace

class DamagedInput : public testing::Test {
 protected:
  void SetUp() override {
    SetPeerDeployment();
    m_alice.Load(m_alices, m_authority.certificate);
    m_bob.Load(m_bobs, m_authority.certificate);
  }
  void TearDown() override { Welm::SetDeploymentForTesting("{}"); }

  const Authority m_authority;
  const Person m_alice{m_authority, "alice@x"}, m_bob{m_authority, "bob@x"};
  QuroCryptoUtilImp m_alices, m_bobs;
  CStringT m_out, m_other;
  bool m_expiring = false;
};

TEST_F(DamagedInput, Certificates) {
  TryDamaged({"of a peer", Der(m_bob.certificate), [&](const std::string& der) {
                return m_alices.DerivePeerSharedSecret(ToBase64(der), "bob@x", m_out);
              }});
  TryDamaged({"trusted", Der(m_authority.certificate),
              [](const std::string& der) {
                return QuroCryptoUtilImp().InitCertContext(1, {Pem("CERTIFICATE", der)});
              },
              false});
  TryDamaged({"request", Der(m_bob.request), [&](const std::string& der) {
                return m_alices.SignCSR(m_authority.key, kPassPhrase,
                                        Pem("CERTIFICATE REQUEST", der), m_authority.certificate,
                                        m_out);
              }});
}

TEST_F(DamagedInput, Keys) {
  TryDamaged({"own", Der(m_alice.key),
              [&](const std::string& der) {
                QuroCryptoUtilImp util;
                util.InitCertContext(1, {});
                return util.LoadLocalCertAndKey(m_alice.certificate,
                                                Pem("ENCRYPTED PRIVATE KEY", der), kPassPhrase,
                                                m_expiring);
              },
              false});

  OpensslCommand openssl;
  ASSERT_TRUE(openssl.Run("ecparam -name secp521r1 -genkey -noout -out ec") &&
              openssl.Run("ec -in ec -outform DER -out ec.der") &&
              openssl.Run("ec -in ec -pubout -conv_form compressed -outform DER -out ec.public") &&
              openssl.Run("genrsa -traditional -out rsa 2048") &&
              openssl.Run("rsa -traditional -in rsa -outform DER -out rsa.der") &&
              openssl.Run("rsa -in rsa -pubout -outform DER -out rsa.public"));
  const std::string point = openssl.Get("ec.public").substr(openssl.Get("ec.public").size() - 67);
  const struct {
    int kind;
    std::string key, publicKey;
  } pairs[] = {{1, openssl.Get("ec.der"), point},
               {2, openssl.Get("rsa.der"), openssl.Get("rsa.public")}};
  for (const auto& pair : pairs) {
    SCOPED_TRACE(pair.kind);
    CStringT signature;
    TryDamaged(
        {"to sign with", pair.key,
         [&](const std::string& key) { return m_alices.SignData("data", key, pair.kind, m_out); },
         false});
    ASSERT_TRUE(m_alices.SignData("data", pair.key, pair.kind, signature));
    TryDamaged({"to verify with", pair.publicKey,
                [&](const std::string& key) {
                  return m_alices.VerifySignature("data", signature, key, pair.kind);
                },
                pair.kind == 1});
    TryDamaged({"signature", signature, [&](const std::string& changed) {
                  return m_alices.VerifySignature("data", changed, pair.publicKey, pair.kind);
                }});
  }

  ASSERT_TRUE(m_alices.EncryptData("text", openssl.Get("rsa.public"), m_alices.kRsa, m_other));
  TryDamaged({"under RSA", m_other, [&](const std::string& encrypted) {
                return m_alices.DecryptData(encrypted, openssl.Get("rsa.der"), m_alices.kRsa,
                                            m_out);
              }});
}

TEST_F(DamagedInput, Messages) {
  CStringT encrypted, signature, secret;
  const CStringT text(500, 'x');
  ASSERT_TRUE(m_alices.EncryptAndSignForPeer(m_bob.certificate, "bob@x", text, encrypted, signature,
                                             secret));
  const auto open = [&](const std::string& changed, const std::string& changedSignature) {
    return m_bobs.VerifyAndDecryptFromPeer(m_alice.certificate, "alice@x", changed,
                                           changedSignature, m_out, m_other);
  };
  TryDamaged({"of a peer", encrypted, [&](const std::string& in) { return open(in, signature); }});
  TryDamaged({"signature", signature, [&](const std::string& in) { return open(encrypted, in); }});
  TryDamaged({"under a shared secret", encrypted, [&](const std::string& in) {
                return m_bobs.DecryptWithSharedSecret(in, secret, m_out) && m_out == text;
              }});

  const CStringT key = Counting(32);
  ASSERT_TRUE(m_alices.AES256_Encode(text, key, encrypted, m_other, 0, EncryptAlg::Gcm));
  TryDamaged({"under GCM", encrypted, [&](const std::string& in) {
                return m_alices.AES256_Decode(in, key, "", m_out, 0, EncryptAlg::Gcm);
              }});
  m_alices.SetProtectionSecrets("first", "second");
  for (const int mode : {0, 1}) {
    std::string bytes;
    ASSERT_TRUE(m_alices.ProtectData(text, encrypted, mode) &&
                crypto::FromBase64(encrypted, bytes));
    TryDamaged({"protected", bytes, [&](const std::string& in) {
                  return m_alices.UnprotectData(ToBase64(in), m_out, mode) && m_out == text;
                }});
  }
}
