// Seals short payloads for a receiver who holds an EC key pair. Each payload gets an ephemeral key;
// its shared secret with the receiver's key becomes the AES-256-GCM key of that payload.
//
// Two encodings: the full message carries everything that the receiver needs, and a signature; the
// bare one ("cid2") is cipher text and tag, and the caller passes key and IV on by himself.
//
// Functions return 0 on success and -1 on failure unless they say otherwise. A context belongs to
// one thread at a time.
#pragma once

#include <openssl/ec.h>
#include <openssl/evp.h>

#include <cstddef>
#include <cstdint>

#define QM_NOTI_API __attribute__((visibility("default")))

extern "C" {

struct ecies_cipher_ctx {
  EVP_PKEY* ec_key;        // the receiving side's; empty here
  EVP_PKEY* recv_pub_key;  // owned
  EVP_PKEY* sign_key;      // owned; only the full message needs it
  uint8_t cid2_version;
  int32_t curve_nid;
  int32_t reserved;
  uint8_t server_id[2];  // the first bytes of every IV

  uint32_t signature_length;  // 64, or 0 for the bare encoding
  uint8_t* signature;         // in `output`

  size_t ephemeral_key_length;  // the uncompressed point
  uint8_t* ephemeral_key;       // owned
  size_t ephemeral_text_length;
  char* ephemeral_text;  // owned; Base64 in lines of 64 characters, without a 0 byte at the end

  size_t shared_secret_length;
  uint8_t* shared_secret;  // owned
  size_t symmetric_key_length;
  uint8_t* symmetric_key;  // owned

  uint32_t iv_length;
  uint8_t iv[12];
  uint32_t tag_length;
  uint8_t* tag;  // in `output`

  size_t aad_length;
  const uint8_t* aad;  // the constant header, or owned

  size_t plaintext_length;  // as the cipher sealed it
  uint8_t* payload;         // in `output`
  size_t output_length;
  uint8_t* output;  // owned; what the encoding functions return
};

/// `curve_nid` 0 stands for P-256. Null when out of memory.
QM_NOTI_API ecies_cipher_ctx* ecies_cipher_ctx_new(int32_t curve_nid);
QM_NOTI_API void ecies_cipher_ctx_init(ecies_cipher_ctx* ctx, int32_t curve_nid);

/// Releases what the last payload left for the caller, and the receiver's key.
QM_NOTI_API void ecies_cipher_ctx_free_xmit(ecies_cipher_ctx* ctx);
/// Makes the context ready for the next payload; `release` asks for the function above first.
QM_NOTI_API void ecies_cipher_ctx_reuse(ecies_cipher_ctx* ctx, int release);
/// The same, and releases the keys.
QM_NOTI_API void ecies_cipher_ctx_cleanup(ecies_cipher_ctx* ctx, int release);
/// The same, and releases the context.
QM_NOTI_API void ecies_cipher_ctx_destroy(ecies_cipher_ctx* ctx, int release);

QM_NOTI_API void ecies_set_server_id(ecies_cipher_ctx* ctx, uint8_t first, uint8_t second);

// Key texts are Base64 on one line: a public key as SubjectPublicKeyInfo, a private one as
// SEC 1 key without its public part.
QM_NOTI_API int ecies_load_recv_pub_str(ecies_cipher_ctx* ctx, const char* text, size_t length);
QM_NOTI_API int ecies_load_sign_key_str(ecies_cipher_ctx* ctx, const char* text, size_t length);
/// Null when the text holds no such key.
QM_NOTI_API EVP_PKEY* ecies_load_ec_key_str(const char* text, size_t length, int is_private);
QM_NOTI_API EVP_PKEY* ecies_load_ec_key(const char* path, int is_private);

/// Lengths come in as the buffers' capacities and go out as the texts' lengths, which have no 0
/// byte at the end. A text that doesn't fit is not written, and its length becomes 0.
QM_NOTI_API int ecies_ec_key_to_der(EVP_PKEY* key, char* private_text, size_t* private_length,
                                    char* public_text, size_t* public_length);
QM_NOTI_API int ecies_gen_ec_key_str(int32_t curve_nid, char* private_text, size_t* private_length,
                                     char* public_text, size_t* public_length);
QM_NOTI_API int ecies_get_ec_sign_pub_key(ecies_cipher_ctx* ctx, char* text, size_t* length);

/// The uncompressed point, in a buffer that the caller frees with ecies_free_buf.
QM_NOTI_API int ec_key_public_key_to_bin(EVP_PKEY* key, uint8_t** bytes, size_t* length);
/// A point that the caller frees with EC_POINT_free.
QM_NOTI_API int ec_key_public_key_bin_to_point(const EC_GROUP* group, const uint8_t* bytes,
                                               size_t length, EC_POINT** point);

// The steps of an encoding, in their order.
QM_NOTI_API int ecies_transmitter_generate_symkey(ecies_cipher_ctx* ctx);
QM_NOTI_API int ecies_derive_key(ecies_cipher_ctx* ctx);
QM_NOTI_API int ecies_prepare_enc_ctx(ecies_cipher_ctx* ctx);
QM_NOTI_API int prepare_aad(ecies_cipher_ctx* ctx, uint8_t cid2_version, const char* key_text,
                            size_t length);
QM_NOTI_API int ecies_collapse_message(ecies_cipher_ctx* ctx, const uint8_t* plaintext,
                                       size_t length);
QM_NOTI_API int ecies_collapse_cid2(ecies_cipher_ctx* ctx, const uint8_t* plaintext, size_t length);
QM_NOTI_API int ecies_hash_message(ecies_cipher_ctx* ctx, uint8_t* digest, uint32_t* length);
QM_NOTI_API int ecies_sign_message(ecies_cipher_ctx* ctx);
QM_NOTI_API int aes_gcm_256b_encrypt(ecies_cipher_ctx* ctx, uint8_t* buffer, size_t length);
QM_NOTI_API int ecies_encrypt_message(ecies_cipher_ctx* ctx);

/// The sealed payload, or null. It belongs to the context and lasts until the next payload.
/// `length` comes in as the plaintext's and goes out as the result's.
QM_NOTI_API uint8_t* ecies_encode_msg(ecies_cipher_ctx* ctx, const char* key_text,
                                      size_t key_length, const uint8_t* plaintext, size_t* length);
QM_NOTI_API uint8_t* ecies_encode_cid2(ecies_cipher_ctx* ctx, uint8_t cid2_version,
                                       const char* key_text, size_t key_length,
                                       const uint8_t* plaintext, size_t* length);

QM_NOTI_API int write_payload_to_file(const char* path, const ecies_cipher_ctx* ctx);
QM_NOTI_API void ecies_free_buf(void* buffer);

/// Installed before use, for all threads.
QM_NOTI_API void set_qm_log(void (*hook)(const char* text));
QM_NOTI_API void dump_qm_log(const char* format, ...) __attribute__((format(printf, 1, 2)));
QM_NOTI_API void dump_hex_info(const char* label, const uint8_t* bytes, size_t length);
QM_NOTI_API void dump_hex();

}  // extern "C"
