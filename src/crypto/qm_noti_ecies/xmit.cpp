// The transmitting side: one ephemeral key, one IV and one sealed buffer for each payload.
#include <fcntl.h>
#include <openssl/crypto.h>
#include <openssl/ecdsa.h>
#include <openssl/rand.h>
#include <openssl/x509.h>

#include <climits>
#include <cstring>
#include <memory>

#include "crypto/core/key_forms.h"
#include "crypto/core/secret.h"
#include "crypto/qm_noti_ecies/shared.h"
#include "platform/files.h"
#include "platform/time.h"

namespace {

using ecies::Message;

template <class... Values>
int Fail(const Message& message, Values... values) {
  return ecies::FailIn("qm_noti_ecies_xmit", message, values...);
}

constexpr size_t kNumberLength = 32;  // of r and s in a signature

/// The key as SubjectPublicKeyInfo, in Base64 with a line break after every 64 characters.
bool MakeEphemeralText(ecies_cipher_ctx& ctx, EVP_PKEY* ephemeral) {
  unsigned char* der = nullptr;
  const int derLength = i2d_PUBKEY(ephemeral, &der);
  if (derLength <= 0) return false;

  // Four characters for three bytes, and room for line breaks and a 0 byte.
  const auto text = static_cast<unsigned char*>(OPENSSL_malloc(derLength * 2 + 8));
  EVP_ENCODE_CTX* encoder = EVP_ENCODE_CTX_new();
  int written = 0, last = 0;
  const bool encoded =
      text && encoder &&
      (EVP_EncodeInit(encoder), EVP_EncodeUpdate(encoder, text, &written, der, derLength));
  if (encoded) EVP_EncodeFinal(encoder, text + written, &last);
  EVP_ENCODE_CTX_free(encoder);
  OPENSSL_free(der);

  OPENSSL_free(ctx.ephemeral_text);
  ctx.ephemeral_text = reinterpret_cast<char*>(text);
  ctx.ephemeral_text_length = written + last;
  return encoded;
}

/// A zeroed output buffer in place of the last one.
int MakeOutput(ecies_cipher_ctx& ctx, size_t capacity) {
  OPENSSL_clear_free(ctx.output, ctx.output_length);
  ctx.output_length = 0;
  ctx.output = capacity <= INT_MAX ? static_cast<uint8_t*>(OPENSSL_zalloc(capacity)) : nullptr;
  return ctx.output ? 0 : Fail("Failed to alloc buf size %zd\n", capacity);
}

void Append(ecies_cipher_ctx& ctx, const void* bytes, size_t length) {
  uint8_t* const end = ctx.output + ctx.output_length;
  if (!bytes || length == 0) {
    Fail("buf %p new_buf %p new_size %zd\n", end, bytes, length);
    return;
  }
  memcpy(end, bytes, length);
  ctx.output_length += length;
}

const char* SealInPlace(ecies_cipher_ctx& ctx, uint8_t* buffer, size_t length) {
  const crypto::CipherContextPtr cipher(EVP_CIPHER_CTX_new());
  int written = 0, last = 0;
  if (!EVP_EncryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, nullptr, nullptr))
    return "EVP_EncryptInit_ex\n";
  if (!EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_SET_IVLEN, ctx.iv_length, nullptr))
    return "EVP_CIPHER_CTX_ctrl iv\n";
  if (!EVP_EncryptInit_ex(cipher.get(), nullptr, nullptr, ctx.symmetric_key, ctx.iv))
    return "EVP_EncryptInit_ex\n";
  if (!EVP_EncryptUpdate(cipher.get(), nullptr, &written, ctx.aad, ctx.aad_length))
    return "EVP_EncryptUpdate aad\n";
  if (!EVP_EncryptUpdate(cipher.get(), buffer, &written, buffer, length))
    return "EVP_EncryptUpdate ctext\n";
  if (!EVP_EncryptFinal_ex(cipher.get(), buffer + written, &last)) return "EVP_EncryptFinal_ex\n";
  if (!EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_GET_TAG, ctx.tag_length, ctx.tag))
    return "EVP_CIPHER_CTX_ctrl tag\n";
  ctx.plaintext_length = written + last;
  return nullptr;
}

}  // namespace

int ecies_transmitter_generate_symkey(ecies_cipher_ctx* ctx) {
  const char* curve = ecies::CurveName(ctx->curve_nid);
  if (!curve) return Fail("new ec_key_eph\n");
  const crypto::KeyPtr ephemeral(EVP_EC_gen(curve));
  if (!ephemeral) return Fail("generate ec_key_eph\n");

  crypto::Secret secret;
  if (!ctx->recv_pub_key || !crypto::EcdhSharedSecret(ephemeral.get(), ctx->recv_pub_key, secret)) {
    return Fail("ECDH compute_key\n");
  }
  OPENSSL_clear_free(ctx->shared_secret, ctx->shared_secret_length);
  ctx->shared_secret_length = secret.size();
  ctx->shared_secret = static_cast<uint8_t*>(OPENSSL_memdup(secret.data(), secret.size()));
  if (!ctx->shared_secret) return Fail("new sh_secret\n");
  if (ecies_derive_key(ctx)) return -1;

  ecies_free_buf(ctx->ephemeral_key);
  ctx->ephemeral_key = nullptr;
  if (ec_key_public_key_to_bin(ephemeral.get(), &ctx->ephemeral_key, &ctx->ephemeral_key_length) ||
      !MakeEphemeralText(*ctx, ephemeral.get())) {
    return -1;
  }
  if (ctx->symmetric_key_length == 32) return 0;
  return Fail("Invalid symkey length %lub (expecting 256b)\n", ctx->symmetric_key_length * 8);
}

int ecies_prepare_enc_ctx(ecies_cipher_ctx* ctx) {
  if (ecies_transmitter_generate_symkey(ctx) || ctx->iv_length != sizeof ctx->iv) return -1;
  const auto seconds = static_cast<uint32_t>(Welm::Time::Now().ToTimeT());
  memcpy(ctx->iv, ctx->server_id, 2);
  for (int i = 0; i < 4; ++i) ctx->iv[2 + i] = static_cast<uint8_t>(seconds >> (24 - 8 * i));
  return RAND_bytes(ctx->iv + 6, 6) == 1 ? 0 : -1;
}

int prepare_aad(ecies_cipher_ctx* ctx, uint8_t cid2_version, const char* key_text, size_t length) {
  if (cid2_version > 99) return -1;
  const std::string aad = std::to_string(cid2_version) + ";" + std::string(key_text, length);
  void* copy = OPENSSL_memdup(aad.data(), aad.size());
  if (!copy) return Fail("Failed to alloc AAD buf size %zd\n", aad.size());
  if (ctx->aad != ecies::header) OPENSSL_free(const_cast<uint8_t*>(ctx->aad));
  ctx->aad = static_cast<uint8_t*>(copy);
  ctx->aad_length = aad.size();
  return 0;
}

int ecies_collapse_message(ecies_cipher_ctx* ctx, const uint8_t* plaintext, size_t length) {
  const size_t around = ctx->ephemeral_key_length + ctx->tag_length + ctx->iv_length +
                        sizeof ecies::header + 2 * kNumberLength;
  if (MakeOutput(*ctx, around + std::min<size_t>(length, INT_MAX))) return -1;
  Append(*ctx, ecies::header, sizeof ecies::header);
  Append(*ctx, ctx->ephemeral_key, ctx->ephemeral_key_length);
  Append(*ctx, ctx->iv, ctx->iv_length);
  ctx->payload = ctx->output + ctx->output_length;
  Append(*ctx, plaintext, length);
  ctx->plaintext_length = length;
  return 0;
}

int ecies_collapse_cid2(ecies_cipher_ctx* ctx, const uint8_t* plaintext, size_t length) {
  if (MakeOutput(*ctx, ctx->tag_length + std::min<size_t>(length, INT_MAX))) return -1;
  ctx->payload = ctx->output;
  Append(*ctx, plaintext, length);
  ctx->plaintext_length = length;
  return 0;
}

int ecies_sign_message(ecies_cipher_ctx* ctx) {
  ctx->signature = ctx->output + ctx->output_length;
  uint8_t digest[EVP_MAX_MD_SIZE];
  uint32_t digestLength = 0;
  if (ecies_hash_message(ctx, digest, &digestLength)) return -1;

  uint8_t der[256];
  size_t derLength = sizeof der;
  const crypto::KeyContextPtr signer(ctx->sign_key ? EVP_PKEY_CTX_new(ctx->sign_key, nullptr)
                                                   : nullptr);
  if (!signer || EVP_PKEY_sign_init(signer.get()) != 1 ||
      EVP_PKEY_sign(signer.get(), der, &derLength, digest, digestLength) != 1) {
    return Fail("ECDSA_do_sign\n");
  }
  const uint8_t* read = der;
  const std::unique_ptr<ECDSA_SIG, crypto::OpensslFree<ECDSA_SIG_free>> signature(
      d2i_ECDSA_SIG(nullptr, &read, static_cast<long>(derLength)));
  if (!signature) return Fail("ECDSA_do_sign\n");

  // A key of a longer curve makes numbers that have no room here.
  if (BN_bn2binpad(ECDSA_SIG_get0_r(signature.get()), ctx->signature, kNumberLength) < 0)
    return Fail("BN_bn2bin sig r\n");
  if (BN_bn2binpad(ECDSA_SIG_get0_s(signature.get()), ctx->signature + kNumberLength,
                   kNumberLength) < 0)
    return Fail("BN_bn2bin sig s\n");
  ctx->output_length += ctx->signature_length;
  return 0;
}

int aes_gcm_256b_encrypt(ecies_cipher_ctx* ctx, uint8_t* buffer, size_t length) {
  if (ctx->tag_length != 16) return -1;
  const char* failure = SealInPlace(*ctx, buffer, length);
  if (!failure) return 0;
  Fail(failure);
  return Fail("EVP Encrypt\n");
}

int ecies_encrypt_message(ecies_cipher_ctx* ctx) {
  ctx->tag = ctx->output + ctx->output_length;
  if (aes_gcm_256b_encrypt(ctx, ctx->payload, ctx->signature_length + ctx->plaintext_length)) {
    return -1;
  }
  ctx->output_length += ctx->tag_length;
  return 0;
}

uint8_t* ecies_encode_msg(ecies_cipher_ctx* ctx, const char* key_text, size_t key_length,
                          const uint8_t* plaintext, size_t* length) {
  ecies_cipher_ctx_reuse(ctx, true);
  if (ecies_load_recv_pub_str(ctx, key_text, key_length) || ecies_prepare_enc_ctx(ctx) ||
      ecies_collapse_message(ctx, plaintext, *length) || ecies_sign_message(ctx) ||
      ecies_encrypt_message(ctx)) {
    return nullptr;
  }
  *length = ctx->output_length;
  return ctx->output;
}

uint8_t* ecies_encode_cid2(ecies_cipher_ctx* ctx, uint8_t cid2_version, const char* key_text,
                           size_t key_length, const uint8_t* plaintext, size_t* length) {
  ecies_cipher_ctx_reuse(ctx, true);
  ctx->cid2_version = cid2_version;
  ctx->signature_length = 0;
  if (prepare_aad(ctx, cid2_version, key_text, key_length) ||
      ecies_load_recv_pub_str(ctx, key_text, key_length) || ecies_prepare_enc_ctx(ctx) ||
      ecies_collapse_cid2(ctx, plaintext, *length) || ecies_encrypt_message(ctx)) {
    return nullptr;
  }
  *length = ctx->output_length;
  return ctx->output;
}

int write_payload_to_file(const char* path, const ecies_cipher_ctx* ctx) {
  Welm::File file(path, O_WRONLY | O_CREAT | O_TRUNC);
  if (!file) return Fail("Failed to open file '%s' for write\n", path);
  const std::string_view payload(reinterpret_cast<const char*>(ctx->output), ctx->output_length);
  if (!file.Write(payload) || !file.Close()) return Fail("Failed to write file '%s'\n", path);
  return 0;
}
