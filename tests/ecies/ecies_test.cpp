#include <gmock/gmock.h>
#include <openssl/crypto.h>

#include <random>
#include <string>
#include <vector>

#include "crypto/qm_noti_ecies/qm_noti_ecies.h"
#include "platform/time.h"
#include "tests/ecies/receiver.h"
#include "tests/support/temp_folder.h"

namespace {

using testing::EndsWith;
using testing::StartsWith;

constexpr int kP256 = 415, kP521 = 716;

struct KeyPair {
  explicit KeyPair(int curve = kP256) {
    size_t a = privateKey.size(), b = publicKey.size();
    EXPECT_EQ(ecies_gen_ec_key_str(curve, privateKey.data(), &a, publicKey.data(), &b), 0);
    privateKey.resize(a);
    publicKey.resize(b);
  }
  std::string privateKey = std::string(1000, '\0'), publicKey = std::string(1000, '\0');
};

struct Ecies : testing::Test {
  ~Ecies() override {
    ecies_cipher_ctx_destroy(ctx, true);
    Welm::Time::SetClockForTesting({});
    set_qm_log(nullptr);
  }

  std::string Message(const KeyPair& receiver, std::string text) {
    size_t length = text.size();
    const auto* bytes = ecies_encode_msg(ctx, receiver.publicKey.data(), receiver.publicKey.size(),
                                         reinterpret_cast<const uint8_t*>(text.data()), &length);
    return bytes ? std::string(reinterpret_cast<const char*>(bytes), length) : "";
  }

  std::string Bare(uint8_t version, const std::string& receiverKey, std::string text) {
    size_t length = text.size();
    const auto* bytes = ecies_encode_cid2(ctx, version, receiverKey.data(), receiverKey.size(),
                                          reinterpret_cast<const uint8_t*>(text.data()), &length);
    return bytes ? std::string(reinterpret_cast<const char*>(bytes), length) : "";
  }

  std::string Iv() const { return {reinterpret_cast<const char*>(ctx->iv), 12}; }
  std::string EphemeralText() const { return {ctx->ephemeral_text, ctx->ephemeral_text_length}; }

  ecies_cipher_ctx* ctx = ecies_cipher_ctx_new(0);
};

std::vector<std::string> g_logged;

TEST_F(Ecies, DerivesTheKeyThatReceiversDerive) {
  ctx->shared_secret_length = 32;
  ctx->shared_secret = static_cast<uint8_t*>(OPENSSL_malloc(32));
  for (int i = 0; i < 32; ++i) ctx->shared_secret[i] = static_cast<uint8_t>(i);
  ASSERT_EQ(ecies_derive_key(ctx), 0);

  char* hex = OPENSSL_buf2hexstr(ctx->symmetric_key, 32);
  std::string key = hex;
  OPENSSL_free(hex);
  std::erase(key, ':');
  EXPECT_STRCASEEQ(key.c_str(), "ab814309affafac19807c43b8c2eb1fa36a1897a8fdba9d0dd54b24007580a16");
}

TEST_F(Ecies, AReceiverOpensEveryFullMessageOfOneContext) {
  const KeyPair receiver, sender, stranger;
  ASSERT_EQ(ecies_load_sign_key_str(ctx, sender.privateKey.data(), sender.privateKey.size()), 0);
  ecies_set_server_id(ctx, 0x12, 0x34);
  Welm::Time::SetClockForTesting([] { return Welm::Time::FromTimeT(0x65432100); });

  const EciesReceiver reader(receiver.privateKey);
  // Every 128th signature has a number with a zero in front.
  for (int i = 0; i < 400; ++i) {
    const std::string text(i % 40, static_cast<char>('a' + i % 26));
    const std::string message = Message(receiver, text);
    ASSERT_EQ(message.size(), text.size() + 161);
    ASSERT_THAT(message, StartsWith("\x5A\xEC\x1E\x01\x04"));
    ASSERT_THAT(message.substr(69), StartsWith(std::string("\x12\x34\x65\x43\x21\x00", 6)));
    ASSERT_EQ(reader.OpenMessage(message, sender.publicKey), text);
  }

  const std::string message = Message(receiver, "text");
  EXPECT_FALSE(reader.OpenMessage(message, stranger.publicKey));
  EXPECT_FALSE(EciesReceiver(stranger.privateKey).OpenMessage(message, sender.publicKey));
}

TEST_F(Ecies, AReceiverOpensTheBareFormWithKeyAndIvOfTheContext) {
  for (const int curve : {kP256, kP521}) {
    const KeyPair receiver(curve);
    ecies_cipher_ctx_destroy(ctx, true);
    ctx = ecies_cipher_ctx_new(curve);
    for (const uint8_t version : {0, 1, 99}) {
      const std::string sealed = Bare(version, receiver.publicKey, "twenty characters id");
      ASSERT_EQ(sealed.size(), 36u);
      EXPECT_THAT(EphemeralText(), EndsWith("\n"));
      EXPECT_EQ(EphemeralText().find('\n'), 64u);

      const std::string aad = std::to_string(version) + ";" + receiver.publicKey;
      const EciesReceiver reader(receiver.privateKey);
      EXPECT_EQ(reader.OpenBare(sealed, EphemeralText(), Iv(), aad), "twenty characters id");
      EXPECT_FALSE(reader.OpenBare(sealed, EphemeralText(), Iv(), aad + " "));
    }
  }
}

TEST_F(Ecies, WhatCannotBeSealedGivesNothing) {
  const KeyPair receiver, longKey(kP521);
  EXPECT_EQ(Bare(100, receiver.publicKey, "id"), "") << "version";
  EXPECT_EQ(Bare(1, longKey.publicKey, "id"), "") << "key of another curve";
  EXPECT_EQ(Bare(1, receiver.privateKey, "id"), "") << "private key";
  EXPECT_EQ(Message(receiver, "text"), "") << "no signing key";
  ASSERT_EQ(ecies_load_sign_key_str(ctx, longKey.privateKey.data(), longKey.privateKey.size()), 0);
  EXPECT_EQ(Message(receiver, "text"), "") << "signature too long";
  EXPECT_NE(Bare(1, receiver.publicKey, "id"), "") << "the context stays usable";
}

TEST_F(Ecies, DamagedKeyTextsAreRefused) {
  const KeyPair pair;
  std::mt19937 random(1);
  for (int i = 0; i < 2000; ++i) {
    const bool isPrivate = i % 2;
    std::string text = isPrivate ? pair.privateKey : pair.publicKey;
    if (i % 3 == 0)
      text.resize(random() % text.size());
    else if (i % 3 == 1)
      text[random() % text.size()] ^= 1 << random() % 8;
    else
      for (char& c : text) c = static_cast<char>(random());
    // A flipped bit may leave a key; what counts is that it is whole or none.
    EVP_PKEY* key = ecies_load_ec_key_str(text.data(), text.size(), isPrivate);
    EXPECT_TRUE(!key || (i % 3 == 1 && EVP_PKEY_get_bits(key) == 256)) << text;
    EVP_PKEY_free(key);
  }
}

TEST_F(Ecies, AKeyTextThatDoesNotFitIsReported) {
  const KeyPair pair;
  g_logged.clear();
  set_qm_log([](const char* text) { g_logged.push_back(text); });
  EVP_PKEY* key = ecies_load_ec_key_str(pair.publicKey.data(), pair.publicKey.size(), false);
  char text[100];
  size_t length = sizeof text;
  EXPECT_EQ(ecies_ec_key_to_der(key, nullptr, nullptr, text, &length), -1);
  EVP_PKEY_free(key);
  EXPECT_EQ(length, 0u);
  EXPECT_THAT(g_logged, testing::Each("key output buffer still pending 24\n"));
  EXPECT_EQ(g_logged.size(), 2u);
}

TEST_F(Ecies, KeysAndPayloadsGoThroughFiles) {
  const TempFolder folder;
  const KeyPair receiver;
  const std::string sealed = Bare(1, receiver.publicKey, "id");
  ASSERT_EQ(write_payload_to_file((folder / "payload").c_str(), ctx), 0);
  EXPECT_EQ(std::filesystem::file_size(folder / "payload"), sealed.size());
  EXPECT_EQ(write_payload_to_file((folder / "none/payload").c_str(), ctx), -1);

  const std::string command =
      "openssl ecparam -name prime256v1 -genkey -noout -outform DER -out " + folder / "key.der";
  ASSERT_EQ(system(command.c_str()), 0);
  EVP_PKEY* key = ecies_load_ec_key((folder / "key.der").c_str(), true);
  EXPECT_NE(key, nullptr);
  EVP_PKEY_free(key);
  EXPECT_EQ(ecies_load_ec_key((folder / "payload").c_str(), true), nullptr);
}

}  // namespace
