/*
 * Offers hashing, encryption, encoding, file streams and gzip as static-style calls that pass
 * their work on to the crypto namespace. Most results come back through reference parameters, with
 * a bool for success. Streams are handed out as raw pointers which the caller owns and gives back
 * to the matching Free method. Key pairs and the encryption of data with them work for kRsa alone;
 * another algorithm gives false. Unnamed int parameters have no effect.
 */
#include "crypto/core/welm_crypto_util.h"

#include "crypto/core/buffers.h"
#include "crypto/core/ciphers.h"
#include "crypto/core/file_streams.h"
#include "crypto/core/gzip.h"
#include "crypto/core/hashes.h"
#include "crypto/core/key_forms.h"
#include "crypto/core/rsa.h"
#include "crypto/encodings.h"

using crypto::Aes128;
using crypto::Aes256;
using crypto::View;
using Welm::CSensitiveStringT;
using Welm::CStringT;
using Welm::EncryptAlg;

bool WelmCryptoUtil::DoSha256(const CStringT& bytes, CStringT& digest) {
  return DoSha256(bytes.data(), bytes.size(), digest);
}

bool WelmCryptoUtil::DoSha256(const char* bytes, size_t length, CStringT& digest) {
  digest = crypto::Sha256(View(bytes, length));
  return true;
}

bool WelmCryptoUtil::DoSha256File(const CStringT& path, CStringT& digest) {
  return crypto::Sha256File(path, digest);
}

bool WelmCryptoUtil::DoSha256FileInteractive(const CStringT& path, CStringT& digest,
                                             CancelCallback cancel, void* context) {
  // A null callback means that hashing can't be cancelled. Capturing by reference is fine, as the
  // lambda is used only during this call.
  return crypto::Sha256File(path, digest, [&] { return cancel && cancel(context); });
}

// The text is Base64, not hexadecimal digits; HexToBin reads the same form. For hexadecimal text
// there is crypto::ToHex.
bool WelmCryptoUtil::DoHex(const CStringT& bytes, CStringT& text) {
  text = crypto::ToBase64(bytes);
  return true;
}

bool WelmCryptoUtil::HexToBin(const CStringT& text, CStringT& bytes) {
  return crypto::FromBase64(text, bytes);
}

bool WelmCryptoUtil::HmacSha256(const char* key, size_t keyLength, const char* message,
                                size_t length, char*& digest, size_t& digestLength) {
  const std::string_view keyBytes = View(key, keyLength), text = View(message, length);
  // Refused before anything is handed out, so `digest` and `digestLength` keep their values.
  if (keyBytes.empty() || text.empty()) return false;
  crypto::HandOut(crypto::HmacSha256(text, keyBytes), crypto::kDigestLength, digest, digestLength);
  return true;
}

bool WelmCryptoUtil::GenerateKeyPairs(EncryptAlgorithm algorithm, CStringT& publicKey,
                                      CStringT& privateKey, int bits) {
  return algorithm == kRsa && crypto::MakeRsaKeys(bits, publicKey, privateKey);
}

bool WelmCryptoUtil::GenerateAES256Key(CStringT& key) {
  return crypto::RandomBytes(crypto::kAes256KeyLength, key);
}

bool WelmCryptoUtil::GenerateAES256KeyAndIv(CStringT& key, CStringT& iv) {
  // The IV gets the length that CBC needs, 16 bytes. GCM uses another length here, so this pair is
  // meant for CBC.
  return GenerateAES256Key(key) &&
         crypto::RandomBytes(crypto::IvLength(Aes256(EncryptAlg::Cbc)), iv);
}

// The IV is an output: a new random one of the length the mode asks for. The caller has to keep
// it, since AES256_Decode needs the same one. The cipher is checked first because the IV length is
// read from it.
bool WelmCryptoUtil::AES256_Encode(const CStringT& text, const CStringT& key, CStringT& encrypted,
                                   CStringT& iv, int, EncryptAlg algorithm) {
  const EVP_CIPHER* const cipher = Aes256(algorithm);
  return cipher && crypto::RandomBytes(crypto::IvLength(cipher), iv) &&
         crypto::Encrypt(cipher, key, iv, text, encrypted);
}

bool WelmCryptoUtil::AES256_Encode_1_Sensitive(const CSensitiveStringT& text, const CStringT& key,
                                               const CStringT& iv, CStringT& encrypted, int,
                                               EncryptAlg algorithm) {
  return crypto::Encrypt(Aes256(algorithm), key, iv, text.View(), encrypted);
}

// Here the caller brings the IV. Under GCM a pair of key and IV must not serve for two texts, as
// that breaks both secrecy and the tag.
bool WelmCryptoUtil::AES256_Encode_1(const CStringT& text, const CStringT& key, const CStringT& iv,
                                     CStringT& encrypted, int, EncryptAlg algorithm) {
  return crypto::Encrypt(Aes256(algorithm), key, iv, text, encrypted);
}

bool WelmCryptoUtil::AES256_Decode(const CStringT& encrypted, const CStringT& key,
                                   const CStringT& iv, CStringT& text, int, EncryptAlg algorithm) {
  return crypto::Decrypt(Aes256(algorithm), key, iv, encrypted, text);
}

bool WelmCryptoUtil::AES128_EncodeSensitive(const CSensitiveStringT& text, const CStringT& key,
                                            const CStringT& iv, CStringT& encrypted) {
  return crypto::Encrypt(Aes128(), key, iv, text.View(), encrypted);
}

// Aes128 takes no algorithm, so unlike with the 256-bit methods the mode can't be chosen;
// AES128_Decode uses the same cipher.
bool WelmCryptoUtil::AES128_Encode(const CStringT& text, const CStringT& key, const CStringT& iv,
                                   CStringT& encrypted) {
  return crypto::Encrypt(Aes128(), key, iv, text, encrypted);
}

bool WelmCryptoUtil::AES128_Decode(const CStringT& encrypted, const CStringT& key,
                                   const CStringT& iv, CStringT& text) {
  return crypto::Decrypt(Aes128(), key, iv, encrypted, text);
}

bool WelmCryptoUtil::EncryptData(const CStringT& text, const CStringT& publicKey,
                                 EncryptAlgorithm algorithm, CStringT& encrypted) {
  return algorithm == kRsa && crypto::RsaEncrypt(publicKey, text, encrypted);
}

bool WelmCryptoUtil::DecryptData(const CStringT& encrypted, const CStringT& privateKey,
                                 EncryptAlgorithm algorithm, CStringT& text) {
  // The private key is DER, as GenerateKeyPairs writes it. Bytes that are no key give null, which
  // RsaDecrypt answers with false. The temporary key lives until the call is over.
  return algorithm == kRsa &&
         crypto::RsaDecrypt(crypto::ReadRsaKey(privateKey).get(), encrypted, text);
}

bool WelmCryptoUtil::Base64BinGUIDToUUID(const CStringT& text, CStringT& uuid) {
  std::string bytes;
  // 16 bytes make 32 digits; any other count would put the dashes in the wrong places.
  if (!crypto::FromBase64(text, bytes) || bytes.size() != 16) return false;
  uuid = crypto::ToHex(bytes);
  // The positions are those in the finished text, so they must be inserted in ascending order: the
  // dash at 8 shifts the rest, and 13 is then right for the next. The result has groups of 8, 4,
  // 4, 4 and 12 digits. The bytes keep their order.
  for (const size_t dash : {8, 13, 18, 23}) uuid.insert(dash, 1, '-');
  return true;
}

CStringT WelmCryptoUtil::MaskSensitiveInfo(const CStringT& text) {
  // The mask has a fixed length and so doesn't reveal that of the text. Only whether there was one
  // can be seen.
  return text.empty() ? "" : "***";
}

Welm::IQuroReadFileAndDecStream* WelmCryptoUtil::MakeReadFileAndDecStream(
    const CStringT& path, const CStringT& key, int blockSize, EncryptAlg algorithm, int) {
  // release() ends the unique_ptr's ownership; from here on the stream lives until
  // FreeReadFileAndDecStream.
  return crypto::MakeFileDecryptor(path, key, blockSize, algorithm).release();
}

void WelmCryptoUtil::FreeReadFileAndDecStream(Welm::IQuroReadFileAndDecStream* stream) {
  delete stream;
}

Welm::IQuroEncAndWrite2FileStream* WelmCryptoUtil::MakeEncAndWrite2FileStream(
    const Welm::FileTargetDescriptor_s& target, const CStringT& key, int, EncryptAlg algorithm,
    int) {
  // Of the target only the path is used.
  return crypto::MakeFileEncryptor(target.path, key, algorithm).release();
}

void WelmCryptoUtil::FreeEncAndWrite2FileStream(Welm::IQuroEncAndWrite2FileStream* stream) {
  // Finish has to come before the delete, while the stream still exists. Its result isn't passed
  // on, so a caller who needs it must call Finish himself. Null is allowed.
  if (stream) stream->Finish();
  delete stream;
}

bool WelmCryptoUtil::GZIP_Compress(const char* bytes, size_t length, char*& compressed,
                                   size_t& compressedLength) {
  std::string result;
  if (!crypto::Gzip(View(bytes, length), result)) return false;
  // Reached only after success; on failure both output parameters stay as they were. The same
  // holds for GZIP_Decompress.
  crypto::HandOut(result, result.size(), compressed, compressedLength);
  return true;
}

bool WelmCryptoUtil::GZIP_Decompress(const char* compressed, size_t length, char*& bytes,
                                     size_t& bytesLength) {
  std::string result;
  if (!crypto::Gunzip(View(compressed, length), result, SIZE_MAX)) return false;
  crypto::HandOut(result, result.size(), bytes, bytesLength);
  return true;
}

void WelmCryptoUtil::GZIP_FreeBuff(char* buffer, size_t) {
  // The array form of delete, so only buffers that were allocated with new[] may come here. Null
  // does nothing.
  delete[] buffer;
}
