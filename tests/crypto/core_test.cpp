#include <gtest/gtest.h>

#include "crypto/core/ciphers.h"
#include "crypto/core/gzip.h"
#include "crypto/core/hashes.h"
#include "crypto/core/hkdf.h"
#include "crypto/core/rsa.h"
#include "tests/crypto/openssl_command.h"

using Welm::CStringT;

TEST(Hashes, KnownValues) {
  EXPECT_EQ(crypto::ToHex(crypto::Sha256("abc")),
            "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");

  // RFC 4231, cases 1, 2 and 6: a key longer than a block is hashed first.
  const struct {
    std::string key, message;
    const char* digest;
  } macs[] = {
      {std::string(20, '\x0b'), "Hi There",
       "b0344c61d8db38535ca8afceaf0bf12b881dc200c9833da726e9376c2e32cff7"},
      {"Jefe", "what do ya want for nothing?",
       "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843"},
      {std::string(131, '\xaa'), "Test Using Larger Than Block-Size Key - Hash Key First",
       "60e431591ee0b67f0d8a26aacbf5b77f8e0bc6213728c5140546040f0ee37f54"},
  };
  for (const auto& c : macs) {
    EXPECT_EQ(crypto::ToHex(crypto::HmacSha256(c.message, c.key)), c.digest);
  }

  // RFC 5869, cases 1 and 3.
  const struct {
    std::string salt, info;
    const char* key;
  } keys[] = {
      {Counting(13), Counting(10, 0xf0),
       "3cb25f25faacd57a90434f64d0362f2a2d2d0a90cf1a5a4c5db02d56ecc4c5bf34007208d5b887185865"},
      {"", "",
       "8da4e775a563c18f715f802a063c5a31b8a11f5c5ee1879ec3454e5f3c738d2d9d201395faa4b61a96c8"}};
  for (const auto& c : keys) {
    unsigned char key[42];
    ASSERT_TRUE(HkdfSha256(std::string(22, '\x0b'), c.salt, c.info, key, sizeof key));
    EXPECT_EQ(crypto::ToHex({reinterpret_cast<char*>(key), sizeof key}), c.key);
  }
}

TEST(Hashes, AChainIsOneDigestAfterTheOther) {
  std::string value = "start", chained;
  for (int i = 0; i < 5; ++i) value = crypto::HmacSha256(value, "key");
  ASSERT_TRUE(crypto::HmacChain("key", "start", 5, chained));
  EXPECT_EQ(chained, value);

  EXPECT_FALSE(crypto::HmacChain("", "start", 5, chained));
  EXPECT_FALSE(crypto::HmacChain("key", "", 5, chained));
  EXPECT_FALSE(crypto::HmacChain("key", "start", 0, chained));
}

TEST(Hashes, FilesAndCancelling) {
  OpensslCommand openssl;
  const std::string text(300000, 'x');
  openssl.Put("file", text);
  std::string digest;
  ASSERT_TRUE(crypto::Sha256File(openssl.Path("file"), digest));
  EXPECT_EQ(digest, crypto::Sha256(text));

  int blocks = 0;
  EXPECT_FALSE(crypto::Sha256File(openssl.Path("file"), digest, [&] { return ++blocks == 2; }));
  EXPECT_EQ(blocks, 2);
  EXPECT_FALSE(crypto::Sha256File(openssl.Path("none"), digest));
}

TEST(Ciphers, ReadWhatTheCommandWrites) {
  OpensslCommand openssl;
  const std::string text = Counting(1000), key = Counting(32), iv = Counting(16, 7);
  openssl.Put("text", text);
  const struct {
    std::string name;
    const EVP_CIPHER* cipher;
    size_t keyLength;
  } cases[] = {{"aes-256-cbc", crypto::Aes256(Welm::EncryptAlg::Cbc), 32},
               {"aes-128-cbc", crypto::Aes128(), 16}};
  for (const auto& c : cases) {
    ASSERT_TRUE(openssl.Run("enc -" + c.name + " -in text -out encrypted -K " +
                            crypto::ToHex(key.substr(0, c.keyLength)) + " -iv " +
                            crypto::ToHex(iv)));
    std::string encrypted, decrypted;
    ASSERT_TRUE(crypto::Encrypt(c.cipher, key, iv, text, encrypted)) << "a longer key is cut";
    EXPECT_EQ(encrypted, openssl.Get("encrypted"));
    ASSERT_TRUE(crypto::Decrypt(c.cipher, key, iv, encrypted, decrypted));
    EXPECT_EQ(decrypted, text);
    EXPECT_FALSE(crypto::Encrypt(c.cipher, key.substr(0, c.keyLength - 1), iv, text, encrypted));
    EXPECT_FALSE(crypto::Encrypt(c.cipher, key, iv.substr(1), text, encrypted));
  }
  EXPECT_EQ(crypto::Aes256(Welm::EncryptAlg(3)), nullptr);
}

TEST(Ciphers, GcmCarriesIvAndTag) {
  // The GCM specification's test case 14: key, IV and text of zero bytes.
  const EVP_CIPHER* const gcm = crypto::Aes256(Welm::EncryptAlg::Gcm);
  const std::string key(32, 0), iv(12, 0);
  std::string encrypted, text;
  ASSERT_TRUE(crypto::Encrypt(gcm, key, iv, std::string(16, 0), encrypted));
  EXPECT_EQ(crypto::ToHex(encrypted),
            "000000000000000000000000"
            "cea7403d4d606b6e074ec5d3baf39d18d0d1c8a799996bf0265b98b5d48ab919");
  ASSERT_TRUE(crypto::Decrypt(gcm, key, "", encrypted, text));
  EXPECT_EQ(text, std::string(16, 0));

  for (size_t i = 0; i < encrypted.size(); ++i) {
    std::string changed = encrypted;
    changed[i] ^= 1;
    EXPECT_FALSE(crypto::Decrypt(gcm, key, "", changed, text)) << i;
    EXPECT_FALSE(crypto::Decrypt(gcm, key, "", encrypted.substr(0, i), text)) << i;
  }
}

TEST(Rsa, SpeaksWithTheCommand) {
  OpensslCommand openssl;
  ASSERT_TRUE(openssl.Run("genrsa -out key.pem 2048") &&
              openssl.Run("pkey -in key.pem -pubout -out public.pem") &&
              openssl.Run("pkey -in key.pem -pubout -outform DER -out public.der"));
  const std::string publicKey = crypto::PublicKeyFromPem(openssl.Get("public.pem"));
  EXPECT_EQ(publicKey, openssl.Get("public.der"));
  EXPECT_EQ(crypto::PublicKeyFromPem("no key"), "");

  std::string encrypted;
  ASSERT_TRUE(crypto::RsaEncrypt(publicKey, "session key", encrypted));
  openssl.Put("encrypted", encrypted);
  ASSERT_TRUE(
      openssl.Run("pkeyutl -decrypt -inkey key.pem -in encrypted -pkeyopt "
                  "rsa_padding_mode:oaep -out text"));
  EXPECT_EQ(openssl.Get("text"), "session key");
}

TEST(Gzip, RoundTripAndDamage) {
  // As the gzip command writes it.
  const std::string hello = Hex("1f8b08000000000000ffcb48cdc9c9070086a6103605000000");
  std::string text;
  ASSERT_TRUE(crypto::Gunzip(hello, text));
  EXPECT_EQ(text, "hello");

  for (const size_t size : {0, 1, 65536, 3000000}) {
    std::string bytes(size, 0), compressed;
    for (size_t i = 0; i < size; ++i) bytes[i] = char(i * i >> 7);
    ASSERT_TRUE(crypto::Gzip(bytes, compressed));
    ASSERT_TRUE(crypto::Gunzip(compressed, text));
    EXPECT_TRUE(text == bytes) << size;
    EXPECT_FALSE(crypto::Gunzip(compressed.substr(0, compressed.size() - 1), text)) << size;
    compressed[compressed.size() - 5] ^= 1;  // in the check sum
    EXPECT_FALSE(crypto::Gunzip(compressed, text)) << size;
  }
}

TEST(Gzip, WhatWasPackedInPiecesComesWhole) {
  std::string compressed, text;
  const std::string large(3000000, 'a');
  ASSERT_TRUE(crypto::Gzip(large, compressed));
  const std::string twice = compressed + compressed;
  ASSERT_TRUE(crypto::Gunzip(twice + std::string(512, 0), text, 2 * large.size()));
  EXPECT_TRUE(text == large + large);
  EXPECT_FALSE(crypto::Gunzip(twice, text, 2 * large.size() - 1)) << "all pieces count";
  EXPECT_FALSE(crypto::Gunzip(twice.substr(0, twice.size() - 1), text));
  EXPECT_FALSE(crypto::Gunzip(compressed + "\x1f", text)) << "another one began";
}
