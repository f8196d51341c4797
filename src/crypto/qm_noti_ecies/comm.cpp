// Contexts, keys, key derivation, hashing and the log.
#include <fcntl.h>
#include <openssl/core_names.h>
#include <openssl/crypto.h>
#include <openssl/x509.h>

#include <climits>
#include <cstdarg>
#include <cstring>
#include <memory>
#include <string>

#include "crypto/core/hkdf.h"
#include "crypto/encodings.h"
#include "crypto/qm_noti_ecies/shared.h"
#include "platform/files.h"

namespace {

using ecies::Message;

template <class... Values>
int Fail(const Message& message, Values... values) {
  return ecies::FailIn("qm_noti_ecies_comm", message, values...);
}

constexpr int32_t kDefaultCurve = NID_X9_62_prime256v1;
constexpr size_t kSymmetricKeyLength = 32;

void (*g_qlog)(const char* text) = nullptr;

void FreeKey(EVP_PKEY*& key) {
  EVP_PKEY_free(key);
  key = nullptr;
}

template <class Byte>
void FreeSecret(Byte*& bytes, size_t length) {
  OPENSSL_clear_free(bytes, length);
  bytes = nullptr;
}

void SetPayloadDefaults(ecies_cipher_ctx& ctx) {
  ctx.signature_length = 64;
  ctx.ephemeral_key_length = 65;
  ctx.iv_length = sizeof ctx.iv;
  ctx.tag_length = 16;
  ctx.aad = ecies::header;
  ctx.aad_length = sizeof ecies::header;

  ctx.ephemeral_text_length = ctx.shared_secret_length = ctx.symmetric_key_length = 0;
  ctx.plaintext_length = ctx.output_length = 0;
  ctx.signature = ctx.tag = ctx.payload = nullptr;
}

/// Line breaks between the characters don't matter. Empty when the text is no Base64.
std::string DecodeBase64(const char* text, size_t length) {
  if (!text || length > INT_MAX) return {};
  const std::unique_ptr<EVP_ENCODE_CTX, void (*)(EVP_ENCODE_CTX*)> decoder(EVP_ENCODE_CTX_new(),
                                                                           EVP_ENCODE_CTX_free);
  std::string bytes(length, '\0');
  const auto out = reinterpret_cast<unsigned char*>(bytes.data());
  int written = 0, last = 0;
  EVP_DecodeInit(decoder.get());
  if (EVP_DecodeUpdate(decoder.get(), out, &written, reinterpret_cast<const unsigned char*>(text),
                       static_cast<int>(length)) < 0 ||
      EVP_DecodeFinal(decoder.get(), out + written, &last) != 1) {
    Welm::Cleanse(bytes);
    return {};
  }
  bytes.resize(written + last);
  return bytes;
}

/// Null for anything but an EC key of the wanted half.
EVP_PKEY* ParseKey(const std::string& der, bool isPrivate) {
  auto bytes = reinterpret_cast<const unsigned char*>(der.data());
  const long length = static_cast<long>(der.size());
  EVP_PKEY* key = isPrivate ? d2i_PrivateKey(EVP_PKEY_EC, nullptr, &bytes, length)
                            : d2i_PUBKEY(nullptr, &bytes, length);
  if (key && (!EVP_PKEY_is_a(key, "EC") ||
              !EVP_PKEY_set_utf8_string_param(key, OSSL_PKEY_PARAM_EC_POINT_CONVERSION_FORMAT,
                                              OSSL_PKEY_EC_POINT_CONVERSION_FORMAT_UNCOMPRESSED))) {
    FreeKey(key);
  }
  return key;
}

/// Writes what `encode` (i2d_PrivateKey or i2d_PUBKEY) makes of the key as Base64 on one line.
int WriteKeyText(int (*encode)(const EVP_PKEY*, unsigned char**), const EVP_PKEY* key,
                 const char* failure, char* text, size_t* length) {
  unsigned char* der = nullptr;
  const int derLength = encode(key, &der);
  if (derLength <= 0) {
    *length = 0;
    return Fail(failure);
  }

  std::string encoded = crypto::ToBase64({reinterpret_cast<char*>(der), size_t(derLength)});
  OPENSSL_clear_free(der, derLength);

  const size_t capacity = *length;
  const bool fits = encoded.size() <= capacity;
  *length = fits ? encoded.size() : 0;
  if (fits) memcpy(text, encoded.data(), encoded.size());
  const int leftOver = fits ? 0 : static_cast<int>(encoded.size() - capacity);
  Welm::Cleanse(encoded);
  return fits ? 0 : Fail("key output buffer still pending %d\n", leftOver);
}

}  // namespace

ecies_cipher_ctx* ecies_cipher_ctx_new(int32_t curve_nid) {
  auto* ctx = static_cast<ecies_cipher_ctx*>(OPENSSL_malloc(sizeof(ecies_cipher_ctx)));
  if (ctx) ecies_cipher_ctx_init(ctx, curve_nid);
  return ctx;
}

void ecies_cipher_ctx_init(ecies_cipher_ctx* ctx, int32_t curve_nid) {
  *ctx = {};
  ctx->curve_nid = curve_nid ? curve_nid : kDefaultCurve;
  SetPayloadDefaults(*ctx);
}

void ecies_cipher_ctx_free_xmit(ecies_cipher_ctx* ctx) {
  FreeKey(ctx->recv_pub_key);
  OPENSSL_free(ctx->ephemeral_key);
  OPENSSL_free(ctx->ephemeral_text);
  ctx->ephemeral_key = nullptr;
  ctx->ephemeral_text = nullptr;
  // After a failure the buffer still holds the plaintext.
  FreeSecret(ctx->output, ctx->output_length);
  ctx->output_length = 0;
  OPENSSL_cleanse(ctx->iv, sizeof ctx->iv);
}

void ecies_cipher_ctx_reuse(ecies_cipher_ctx* ctx, int release) {
  if (release) ecies_cipher_ctx_free_xmit(ctx);
  FreeSecret(ctx->shared_secret, ctx->shared_secret_length);
  FreeSecret(ctx->symmetric_key, ctx->symmetric_key_length);
  if (ctx->aad != ecies::header) OPENSSL_free(const_cast<uint8_t*>(ctx->aad));
  SetPayloadDefaults(*ctx);
}

void ecies_cipher_ctx_cleanup(ecies_cipher_ctx* ctx, int release) {
  ecies_cipher_ctx_reuse(ctx, release);
  FreeKey(ctx->recv_pub_key);
  FreeKey(ctx->sign_key);
}

void ecies_cipher_ctx_destroy(ecies_cipher_ctx* ctx, int release) {
  if (!ctx) return;
  ecies_cipher_ctx_cleanup(ctx, release);
  OPENSSL_free(ctx);
}

void ecies_set_server_id(ecies_cipher_ctx* ctx, uint8_t first, uint8_t second) {
  ctx->server_id[0] = first;
  ctx->server_id[1] = second;
}

int ecies_load_recv_pub_str(ecies_cipher_ctx* ctx, const char* text, size_t length) {
  FreeKey(ctx->recv_pub_key);
  ctx->recv_pub_key = ecies_load_ec_key_str(text, length, false);
  return ctx->recv_pub_key ? 0 : -1;
}

int ecies_load_sign_key_str(ecies_cipher_ctx* ctx, const char* text, size_t length) {
  FreeKey(ctx->sign_key);
  ctx->sign_key = ecies_load_ec_key_str(text, length, true);
  return ctx->sign_key ? 0 : -1;
}

EVP_PKEY* ecies_load_ec_key_str(const char* text, size_t length, int is_private) {
  std::string der = DecodeBase64(text, length);
  EVP_PKEY* key = ParseKey(der, is_private);
  Welm::Cleanse(der);
  if (!key) Fail("Parse EC key str\n");
  return key;
}

EVP_PKEY* ecies_load_ec_key(const char* path, int is_private) {
  std::string der;
  if (!Welm::ReadFile(path, der)) {
    Fail("Open EC key file '%s'\n", path);
    return nullptr;
  }
  EVP_PKEY* key = ParseKey(der, is_private);
  Welm::Cleanse(der);
  if (!key) Fail("Parse EC key file '%s'\n", path);
  return key;
}

int ecies_ec_key_to_der(EVP_PKEY* key, char* private_text, size_t* private_length,
                        char* public_text, size_t* public_length) {
  EVP_PKEY_set_utf8_string_param(key, OSSL_PKEY_PARAM_EC_ENCODING, OSSL_PKEY_EC_ENCODING_GROUP);
  if (private_text) {
    EVP_PKEY_set_int_param(key, OSSL_PKEY_PARAM_EC_INCLUDE_PUBLIC, 0);
    if (WriteKeyText(i2d_PrivateKey, key, "i2d_ECPrivateKey_bio\n", private_text, private_length)) {
      return -1;
    }
  }
  if (!public_text) return 0;
  return WriteKeyText(i2d_PUBKEY, key, "i2d_EC_PUBKEY_bio\n", public_text, public_length);
}

int ecies_gen_ec_key_str(int32_t curve_nid, char* private_text, size_t* private_length,
                         char* public_text, size_t* public_length) {
  const char* curve = ecies::CurveName(curve_nid);
  if (!curve) return Fail("EC_KEY_new_by_curve_name\n");
  EVP_PKEY* key = EVP_EC_gen(curve);
  if (!key) return Fail("EC_KEY_generate_key\n");
  const int result =
      ecies_ec_key_to_der(key, private_text, private_length, public_text, public_length);
  FreeKey(key);
  return result;
}

int ecies_get_ec_sign_pub_key(ecies_cipher_ctx* ctx, char* text, size_t* length) {
  return ctx->sign_key ? ecies_ec_key_to_der(ctx->sign_key, nullptr, nullptr, text, length) : -1;
}

int ec_key_public_key_to_bin(EVP_PKEY* key, uint8_t** bytes, size_t* length) {
  *length = key ? EVP_PKEY_get1_encoded_public_key(key, bytes) : 0;
  return *length ? 0 : -1;
}

int ec_key_public_key_bin_to_point(const EC_GROUP* group, const uint8_t* bytes, size_t length,
                                   EC_POINT** point) {
  *point = EC_POINT_new(group);
  if (*point && EC_POINT_oct2point(group, *point, bytes, length, nullptr)) return 0;
  EC_POINT_free(*point);
  *point = nullptr;
  return Fail("EC_POINT_bn2point\n");
}

int ecies_derive_key(ecies_cipher_ctx* ctx) {
  const size_t keyLength = std::max(ctx->symmetric_key_length, kSymmetricKeyLength);
  FreeSecret(ctx->symmetric_key, ctx->symmetric_key_length);
  ctx->symmetric_key_length = keyLength;
  ctx->symmetric_key = static_cast<uint8_t*>(OPENSSL_zalloc(keyLength));
  if (!ctx->symmetric_key) return -1;

  // The secret's first bytes are the salt of the others; receivers derive it the same way.
  const std::string_view secret(reinterpret_cast<const char*>(ctx->shared_secret),
                                ctx->shared_secret_length);
  const size_t saltLength = secret.size() < 32 ? secret.size() / 2 : 16;
  const bool derived = HkdfSha256(secret.substr(saltLength), secret.substr(0, saltLength),
                                  "shared secret", ctx->symmetric_key, keyLength);
  return derived ? 0 : -1;
}

int ecies_hash_message(ecies_cipher_ctx* ctx, uint8_t* digest, uint32_t* length) {
  uint8_t* receiver = nullptr;
  size_t receiverLength = 0;
  if (ec_key_public_key_to_bin(ctx->recv_pub_key, &receiver, &receiverLength)) return -1;

  EVP_MD_CTX* hash = EVP_MD_CTX_new();
  const bool hashed = EVP_DigestInit_ex(hash, EVP_sha256(), nullptr) &&
                      EVP_DigestUpdate(hash, ctx->output, ctx->signature - ctx->output) &&
                      EVP_DigestUpdate(hash, receiver, receiverLength) &&
                      EVP_DigestFinal_ex(hash, digest, length);
  EVP_MD_CTX_free(hash);
  ecies_free_buf(receiver);
  return hashed ? 0 : -1;
}

void ecies_free_buf(void* buffer) {
  OPENSSL_free(buffer);
}

void set_qm_log(void (*hook)(const char* text)) {
  g_qlog = hook;
}

void dump_qm_log(const char* format, ...) {
  char text[1024] = {};
  va_list values;
  va_start(values, format);
  vsnprintf(text, sizeof text, format, values);
  va_end(values);
  if (text[0] && g_qlog) g_qlog(text);
}

void dump_hex_info(const char* label, const uint8_t* bytes, size_t length) {
  char start[1024];
  snprintf(start, sizeof start, "[I] %s:%-4d %-10s: ", "qm_noti_ecies_comm", __LINE__, label);
  std::string line = start;
  for (size_t i = 0; i < length; ++i) {
    char digits[3];
    snprintf(digits, sizeof digits, "%02x", bytes[i]);
    line += digits;
  }
  line += '\n';
  fputs(line.c_str(), stdout);
  dump_qm_log("%s", line.c_str());
}

void dump_hex() {}
