// Encodings, hashes, ciphers, keys and certificates for host and module. Results say whether a call
// succeeded; what a failed call has left in its outputs is not to be read.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/text.h"

namespace Welm {

/// How AES-256 is used. The numbers stand in requests and in stored data.
enum class EncryptAlg : int32_t {
  Cbc = 1,  // PKCS#7 padding; the 16-byte IV is kept apart
  Gcm = 2,  // the 12-byte IV stands before the encrypted bytes, the 16-byte tag after them
};

struct FileTargetDescriptor_s {
  CStringT path;
};

/// Writes a file of plain bytes, then encrypted ones. The file appears when it is finished.
class IQuroEncAndWrite2FileStream {
 public:
  virtual ~IQuroEncAndWrite2FileStream() = default;

  /// Plain bytes can't follow encrypted ones. `start` marks the first bytes of the file.
  virtual bool Write(const char* bytes, size_t length, int encrypt, int start) = 0;
  /// False when any byte is missing; there is no file then.
  virtual bool Finish() = 0;
};

/// Reads such a file.
class IQuroReadFileAndDecStream {
 public:
  virtual ~IQuroReadFileAndDecStream() = default;

  /// The count of bytes, less than `length` only at the end; -1 when the file can't be read or was
  /// changed.
  virtual int64_t Read(char* bytes, size_t length, int decrypt) = 0;
};

/// Buffers that these operations hand out go back through FreeBuffer.
class IQuroCryptoUtil_Old {
 public:
  virtual bool Base64Encode(const char* bytes, size_t length, char*& text, size_t& textLength) = 0;
  /// Counts the bytes that padding stands for: "QQ==" gives 3 bytes, the last two of them 0.
  virtual bool Base64Decode(const char* text, size_t length, char*& bytes, size_t& count) = 0;
  virtual bool Base64DecodeExact(const char* text, size_t length, char*& bytes, size_t& count) = 0;
  /// Takes a text with or without its "=" characters.
  virtual bool Base64DecodeUnpadded(const char* text, size_t length, char*& bytes,
                                    size_t& count) = 0;

  /// The same for texts; `count` says how many bytes of the input are used.
  virtual bool Base64EncodeString(const CStringT& bytes, size_t count, CStringT& text,
                                  size_t& length) = 0;
  virtual bool Base64DecodeString(const CStringT& text, size_t count, CStringT& bytes,
                                  size_t& length) = 0;
  virtual bool Base64DecodeStringExact(const CStringT& text, size_t count, CStringT& bytes,
                                       size_t& length) = 0;
  virtual void FreeBuffer(char* buffer) = 0;

  virtual bool UrlEscape(const CStringT& text, CStringT& escaped) = 0;
  virtual bool UrlUnescape(const CStringT& escaped, CStringT& text, bool plusAsSpace) = 0;

  /// Mode 0 hides a text from a glance, mode 1 encrypts it under the second secret.
  virtual bool LocalDBEncode(const CStringT& text, CStringT& encoded, int mode) = 0;
  virtual bool LocalDBDecode(const CStringT& encoded, CStringT& text, int mode) = 0;
  virtual bool LocalDBDecodeLegacy(const CStringT& encoded, CStringT& text) = 0;

 protected:
  ~IQuroCryptoUtil_Old() = default;
};

class IQuroCryptoUtil : public IQuroCryptoUtil_Old {
 public:
  enum EncryptAlgorithm : int32_t { kRsa = 2 };

  /// What certificates, signatures and peers work with.
  enum KeyKind : int32_t { kEcP521 = 1, kRsaKey = 2, kEcP256 = 3 };

  /// True ends the hashing.
  using CancelCallback = bool (*)(void* context);

  // Hashes. A digest is 32 raw bytes.
  virtual bool DoSha256(const CStringT& bytes, CStringT& digest) = 0;
  virtual bool DoSha256(const char* bytes, size_t length, CStringT& digest) = 0;
  virtual bool DoSha256File(const CStringT& path, CStringT& digest) = 0;
  virtual bool DoSha256FileInteractive(const CStringT& path, CStringT& digest,
                                       CancelCallback cancel, void* context) = 0;

  /// Base64, in spite of the names.
  virtual bool DoHex(const CStringT& bytes, CStringT& text) = 0;
  virtual bool HexToBin(const CStringT& text, CStringT& bytes) = 0;

  /// The digest goes back through FreeBuffer.
  virtual bool HmacSha256(const char* key, size_t keyLength, const char* message, size_t length,
                          char*& digest, size_t& digestLength) = 0;
  virtual bool HmacSha256(const CStringT& key, const CStringT& message, CStringT& digest) = 0;

  /// Not offered: always false.
  virtual bool AESGCM_GetStreamKey(const char* key, size_t keyLength, const char* salt,
                                   size_t saltLength, int index, char* streamKey,
                                   size_t length) = 0;
  virtual bool ZipDecompress(const CStringT& archive, const CStringT& folder) = 0;

  virtual bool Base64UrlEncode(const CStringT& bytes, CStringT& text) = 0;
  virtual bool Base64UrlDecode(const CStringT& text, CStringT& bytes) = 0;

  // Ciphers. A key that is too long is cut, one that is too short is refused. The flag changes
  // nothing.
  virtual bool GenerateKeyPairs(EncryptAlgorithm algorithm, CStringT& publicKey,
                                CStringT& privateKey, int bits) = 0;
  virtual bool GenerateAES256Key(CStringT& key) = 0;
  virtual bool GenerateAES256KeyAndIv(CStringT& key, CStringT& iv) = 0;
  virtual bool AES256_Encode(const CStringT& text, const CStringT& key, CStringT& encrypted,
                             CStringT& iv, int flag, EncryptAlg algorithm) = 0;
  virtual bool AES256_Encode_1_Sensitive(const CSensitiveStringT& text, const CStringT& key,
                                         const CStringT& iv, CStringT& encrypted, int flag,
                                         EncryptAlg algorithm) = 0;
  virtual bool AES256_Encode_1(const CStringT& text, const CStringT& key, const CStringT& iv,
                               CStringT& encrypted, int flag, EncryptAlg algorithm) = 0;
  /// Algorithm 2 finds the IV in the encrypted bytes.
  virtual bool AES256_Decode(const CStringT& encrypted, const CStringT& key, const CStringT& iv,
                             CStringT& text, int flag, EncryptAlg algorithm) = 0;
  virtual bool AES128_EncodeSensitive(const CSensitiveStringT& text, const CStringT& key,
                                      const CStringT& iv, CStringT& encrypted) = 0;
  virtual bool AES128_Encode(const CStringT& text, const CStringT& key, const CStringT& iv,
                             CStringT& encrypted) = 0;
  virtual bool AES128_Decode(const CStringT& encrypted, const CStringT& key, const CStringT& iv,
                             CStringT& text) = 0;

  /// Not offered: always false.
  virtual bool QuroWebGeneralEncode(const CStringT& text, const CStringT& key,
                                    CStringT& encoded) = 0;
  virtual bool QuroWebGeneralDecode(const CStringT& encoded, const CStringT& key,
                                    CStringT& text) = 0;

  /// Keys are DER.
  virtual bool EncryptData(const CStringT& text, const CStringT& publicKey,
                           EncryptAlgorithm algorithm, CStringT& encrypted) = 0;
  virtual bool DecryptData(const CStringT& encrypted, const CStringT& privateKey,
                           EncryptAlgorithm algorithm, CStringT& text) = 0;

  // Signatures. Private keys are DER; a public key is DER for RSA and a point of the curve else.
  virtual bool SignData(const CStringT& data, const CStringT& privateKey, int keyKind,
                        CStringT& signature) = 0;
  virtual bool VerifySignature(const CStringT& data, const CStringT& signature,
                               const CStringT& publicKey, int keyKind) = 0;

  /// Not offered: always false.
  virtual bool ExchangeKey_HandleRequest(EncryptAlgorithm algorithm, const CStringT& first,
                                         const CStringT& second, const CStringT& third,
                                         CStringT& reply, CStringT& key) = 0;
  virtual bool ExchangeKey_HandleResponse(EncryptAlgorithm algorithm, const CStringT& first,
                                          const CStringT& second, const CStringT& third,
                                          const CStringT& fourth, CStringT& key) = 0;

  // Certificates. Requests, keys and issued certificates are PEM texts, keys under a pass phrase.
  virtual bool GenerateKeyPairAndCSR(int keyKind, const CStringT& commonName,
                                     const CStringT& passPhrase, CStringT& request,
                                     CStringT& key) = 0;
  virtual bool SignCSR(const CStringT& issuerKey, const CStringT& passPhrase,
                       const CStringT& request, const CStringT& issuerCertificate,
                       CStringT& certificate) = 0;

  /// The certificates that peers are trusted by. Once, until ReleaseCertContext.
  virtual bool InitCertContext(int keyKind, const std::vector<std::string>& trusted) = 0;
  virtual bool ReleaseCertContext() = 0;
  /// The device's own. One that ends within a day is refused, and `expiring` says so.
  virtual bool LoadLocalCertAndKey(const CStringT& certificate, const CStringT& privateKey,
                                   const CStringT& passPhrase, bool& expiring) = 0;

  // Messages for one peer, whose certificate has to be trusted and to carry his identity. Texts of
  // more than 1007 bytes can be encrypted, but not opened.
  virtual bool EncryptAndSignForPeer(const CStringT& peerCertificate, const CStringT& peerIdentity,
                                     const CStringT& text, CStringT& encrypted, CStringT& signature,
                                     CStringT& sharedSecret) = 0;
  virtual bool VerifyAndDecryptFromPeer(const CStringT& peerCertificate,
                                        const CStringT& peerIdentity, const CStringT& encrypted,
                                        const CStringT& signature, CStringT& text,
                                        CStringT& sharedSecret) = 0;
  virtual bool EncryptWithSharedSecret(const CStringT& text, const CStringT& sharedSecret,
                                       CStringT& encrypted) = 0;
  virtual bool DecryptWithSharedSecret(const CStringT& encrypted, const CStringT& sharedSecret,
                                       CStringT& text) = 0;
  virtual bool DerivePeerSharedSecret(const CStringT& peerCertificate, const CStringT& peerIdentity,
                                      CStringT& sharedSecret) = 0;

  /// The identifier 0a1b2c3d-… of 16 bytes in Base64.
  virtual bool Base64BinGUIDToUUID(const CStringT& text, CStringT& uuid) = 0;
  /// What a log may show of a secret: whether there is one.
  virtual CStringT MaskSensitiveInfo(const CStringT& text) = 0;

  // Encrypted files. Null when the key is too short or the file can't be opened; the last number
  // changes nothing.
  virtual IQuroReadFileAndDecStream* MakeReadFileAndDecStream(const CStringT& path,
                                                              const CStringT& key, int blockSize,
                                                              EncryptAlg algorithm, int) = 0;
  virtual void FreeReadFileAndDecStream(IQuroReadFileAndDecStream* stream) = 0;
  virtual IQuroEncAndWrite2FileStream* MakeEncAndWrite2FileStream(
      const FileTargetDescriptor_s& target, const CStringT& key, int blockSize,
      EncryptAlg algorithm, int) = 0;
  /// Finishes the file when nobody has done so.
  virtual void FreeEncAndWrite2FileStream(IQuroEncAndWrite2FileStream* stream) = 0;

  // gzip. Buffers go back through GZIP_FreeBuff.
  virtual bool GZIP_Compress(const char* bytes, size_t length, char*& compressed,
                             size_t& compressedLength) = 0;
  virtual bool GZIP_Decompress(const char* compressed, size_t length, char*& bytes,
                               size_t& bytesLength) = 0;
  virtual void GZIP_FreeBuff(char* buffer, size_t length) = 0;

 protected:
  ~IQuroCryptoUtil() = default;
};

}  // namespace Welm
