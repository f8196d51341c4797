// Encodings, hashes, ciphers and protected texts as the host calls them.
#include <gtest/gtest.h>

#include "crypto/core/hashes.h"
#include "crypto/crypto_util_imp.h"
#include "crypto/encodings.h"
#include "tests/crypto/openssl_command.h"
#include "tests/support/freed_memory.h"
#include "tests/support/temp_folder.h"

using NV_webservice::QuroCryptoUtilImp;
using Welm::CStringT;
using Welm::EncryptAlg;

class CryptoUtil : public testing::Test {
 protected:
  using Operation = bool (QuroCryptoUtilImp::*)(const char*, size_t, char*&, size_t&);

  /// The bytes that an operation hands out, or "(false)".
  std::string Call(Operation operation, std::string_view in) {
    char* buffer = nullptr;
    size_t length = 0;
    if (!(m_util.*operation)(in.data(), in.size(), buffer, length)) {
      EXPECT_EQ(buffer, nullptr);
      return "(false)";
    }
    const std::string bytes(buffer, length);
    EXPECT_EQ(buffer[length], '\0') << "hosts read it as a text";
    m_util.FreeBuffer(buffer);
    return bytes;
  }

  QuroCryptoUtilImp m_util;
};

TEST_F(CryptoUtil, Base64InBuffers) {
  const std::string none = "(false)";
  const struct {
    const char* text;
    std::string counted, exact, unpadded;
  } cases[] = {
      {"QQ==", Hex("410000"), "A", "A"},
      {"QUI=", Hex("414200"), "AB", "AB"},
      {"QUJD", "ABC", "ABC", "ABC"},
      {"QQ", none, none, "A"},
      {"", none, none, none},
      {"Q*==", none, none, none},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Call(&QuroCryptoUtilImp::Base64Decode, c.text), c.counted) << c.text;
    EXPECT_EQ(Call(&QuroCryptoUtilImp::Base64DecodeExact, c.text), c.exact) << c.text;
    EXPECT_EQ(Call(&QuroCryptoUtilImp::Base64DecodeUnpadded, c.text), c.unpadded) << c.text;
  }
  EXPECT_EQ(Call(&QuroCryptoUtilImp::Base64Encode, "A"), "QQ==");
  EXPECT_EQ(Call(&QuroCryptoUtilImp::Base64Encode, ""), none);
  EXPECT_EQ(Call(&QuroCryptoUtilImp::Base64Encode, {nullptr, 3}), none);
}

TEST_F(CryptoUtil, Base64InTexts) {
  CStringT out;
  size_t length = 0;
  EXPECT_TRUE(m_util.Base64EncodeString("ABCD", 1, out, length));
  EXPECT_EQ(out, "QQ==");
  EXPECT_EQ(length, 4u);
  EXPECT_TRUE(m_util.Base64DecodeString("QQ==", 100, out, length));
  EXPECT_EQ(out, Hex("410000"));
  EXPECT_TRUE(m_util.Base64DecodeStringExact("QUJDQQ==", 8, out, length));
  EXPECT_EQ(out, "ABCA");
  EXPECT_EQ(length, 4u);
  out = "QQ==";
  EXPECT_TRUE(m_util.Base64DecodeStringExact(out, 4, out, length));
  EXPECT_EQ(out, "A") << "in place";
  EXPECT_FALSE(m_util.Base64EncodeString("ABCD", 0, out, length));
  EXPECT_FALSE(m_util.Base64DecodeString("", 4, out, length));
}

TEST_F(CryptoUtil, LocalDatabase) {
  m_util.SetProtectionSecrets("", "second");
  CStringT encoded, text;
  for (const int mode : {0, 1}) {
    for (const CStringT& value : {CStringT("hello"), CStringT(Counting(255, 1))}) {
      ASSERT_TRUE(m_util.LocalDBEncode(value, encoded, mode));
      EXPECT_EQ(encoded.find(value), encoded.npos);
      EXPECT_EQ(encoded.find('\0'), encoded.npos);
      ASSERT_TRUE(m_util.DecodeLocalData(encoded, text, mode));
      EXPECT_EQ(text, value);
    }
    EXPECT_FALSE(m_util.LocalDBEncode("", encoded, mode));
  }
  const CStringT withZero("ab\0cd", 5);
  EXPECT_FALSE(m_util.LocalDBEncode(withZero, encoded, 0)) << "it would come back cut";
  EXPECT_TRUE(m_util.LocalDBEncode(withZero, encoded, 1));
  EXPECT_FALSE(m_util.LocalDBEncode("hello", encoded, 2));
  EXPECT_FALSE(m_util.EncodeLocalData("hello", encoded, -1));
  EXPECT_FALSE(QuroCryptoUtilImp().LocalDBEncode("hello", encoded, 1)) << "without a key";
}

TEST_F(CryptoUtil, ProtectedTextsInTheirStoredForm) {
  CStringT text;
  ASSERT_TRUE(m_util.SetProtectionSecrets("correct horse", "battery staple"));
  EXPECT_EQ(m_util.GetKeyFingerprint(), "aP42KUkMYriBCP6pI+R45ei33mi3yrDix4X0OFfH2Ig=");
  ASSERT_TRUE(m_util.ProtectData("hello", text, 0));
  EXPECT_EQ(text, "m2GqiXllzkwh4xhF9MYa4g==");
  ASSERT_TRUE(m_util.UnprotectData("AAECAwQFBgcICQoLuY8alReesLGz0hHzh91ZnLU+jmyJgyTK", text, 1));
  EXPECT_EQ(text, "hello");

  CStringT first, second;
  for (const int mode : {0, 1, 7}) {
    for (const char* value : {"hello", "12345678", "100", "1"}) {
      ASSERT_TRUE(m_util.ProtectData(value, first, mode));
      ASSERT_TRUE(m_util.ProtectSensitiveData(value, second, mode));
      EXPECT_EQ(first == second, mode != 1) << "mode 1 takes a new IV each time";
      ASSERT_TRUE(m_util.UnprotectData(first, text, mode));
      EXPECT_EQ(text, value);
    }
  }
}

TEST_F(CryptoUtil, ProtectedTextsLeaveNoTraces) {
  constexpr const char* kText = "correct horse battery staple";
  const CStringT plain = kText;
  m_util.SetProtectionSecrets("first", "second");
  for (const int mode : {0, 1}) {
    CStringT stored, text;
    EXPECT_EQ(CountFreedWith(kText,
                             [&] {
                               EXPECT_TRUE(m_util.ProtectData(plain, stored, mode));
                               EXPECT_TRUE(m_util.UnprotectData(stored, text, mode));
                             }),
              0);
    EXPECT_EQ(text, plain);
  }
}

TEST_F(CryptoUtil, ProtectionNeedsItsKey) {
  CStringT out = "before";
  for (const int mode : {0, 1, 7}) {
    EXPECT_FALSE(m_util.ProtectData("hello", out, mode));
    EXPECT_FALSE(m_util.UnprotectData("m2GqiXllzkwh4xhF9MYa4g==", out, mode));
  }
  EXPECT_EQ(out, "before");

  m_util.SetProtectionSecrets("secret", "");
  EXPECT_TRUE(m_util.IsKeyReady());
  EXPECT_FALSE(m_util.HasProtectionKey(1));
  EXPECT_FALSE(m_util.UnprotectData("no Base64!", out, 0));
  // Encrypted as it should be, but without the "1" that ends a text.
  const CStringT key = crypto::Sha256("secret");
  CStringT encrypted;
  m_util.AES256_Encode_1("hello000", key, crypto::Sha256(key), encrypted, 0, EncryptAlg::Cbc);
  EXPECT_FALSE(m_util.UnprotectData(crypto::ToBase64(encrypted), out, 0));

  const CStringT fingerprint = m_util.GetKeyFingerprint();
  EXPECT_TRUE(m_util.SetProtectionSecrets("", "second"));
  EXPECT_FALSE(m_util.IsKeyReady());
  EXPECT_TRUE(m_util.HasProtectionKey(1));
  EXPECT_EQ(m_util.GetKeyFingerprint(), fingerprint);
}

TEST_F(CryptoUtil, FilesOfTheHost) {
  const TempFolder folder;
  const std::string key = Counting(32), text(300'000, 'x');
  auto* const writer =
      m_util.MakeEncAndWrite2FileStream({folder / "file"}, key, 1000, EncryptAlg::Cbc, 0);
  ASSERT_TRUE(writer && writer->Write(text.data(), text.size(), 1, 1));
  m_util.FreeEncAndWrite2FileStream(writer);  // it is whole now

  std::string read(text.size() + 1, 0);
  auto* const reader =
      m_util.MakeReadFileAndDecStream(folder / "file", key, 1000, EncryptAlg::Cbc, 0);
  ASSERT_TRUE(reader);
  EXPECT_EQ(reader->Read(read.data(), read.size(), 1), int64_t(text.size()));
  EXPECT_TRUE(read.starts_with(text));
  m_util.FreeReadFileAndDecStream(reader);

  CStringT digest;
  bool isCancelled = false;
  const auto hash = [&] {
    const auto ask = [](void* cancelled) { return *static_cast<bool*>(cancelled); };
    return m_util.DoSha256FileInteractive(folder / "file", digest, ask, &isCancelled);
  };
  EXPECT_TRUE(hash());
  isCancelled = true;
  EXPECT_FALSE(hash());
}

TEST_F(CryptoUtil, CiphersAndHashes) {
  CStringT key, iv, encrypted, text, digest, sameDigest;
  ASSERT_TRUE(m_util.GenerateAES256KeyAndIv(key, iv));
  for (const EncryptAlg algorithm : {EncryptAlg::Cbc, EncryptAlg::Gcm}) {
    ASSERT_TRUE(m_util.AES256_Encode("text", key + '\0', encrypted, iv, 0, algorithm));
    ASSERT_TRUE(m_util.AES256_Decode(encrypted, key, algorithm == EncryptAlg::Cbc ? iv : "", text,
                                     1, algorithm));
    EXPECT_EQ(text, "text");
  }
  EXPECT_FALSE(m_util.AES256_Encode("text", key, encrypted, iv, 0, EncryptAlg(3)));

  CStringT publicKey, privateKey;
  ASSERT_TRUE(m_util.GenerateKeyPairs(m_util.kRsa, publicKey, privateKey, 2048));
  ASSERT_TRUE(m_util.EncryptData("session", publicKey, m_util.kRsa, encrypted));
  ASSERT_TRUE(m_util.DecryptData(encrypted, privateKey, m_util.kRsa, text));
  EXPECT_EQ(text, "session");
  const auto other = QuroCryptoUtilImp::EncryptAlgorithm(1);
  EXPECT_FALSE(m_util.EncryptData("session", publicKey, other, encrypted));

  EXPECT_TRUE(m_util.HmacSha256("key", "message", digest));
  EXPECT_EQ(digest, crypto::HmacSha256("message", "key"));
  const CStringT longKey(65, 'k');
  m_util.HmacSha256(longKey, "message", digest);
  m_util.HmacSha256(crypto::Sha256(longKey), "message", sameDigest);
  EXPECT_EQ(digest, sameDigest);
  EXPECT_FALSE(m_util.HmacSha256("", "message", digest));

  EXPECT_EQ(m_util.MaskSensitiveInfo("token"), "***");

  EXPECT_TRUE(m_util.Base64BinGUIDToUUID(crypto::ToBase64(Counting(16)), text));
  EXPECT_EQ(text, "00010203-0405-0607-0809-0a0b0c0d0e0f");
  EXPECT_FALSE(m_util.Base64BinGUIDToUUID("QUJD", text));
}
