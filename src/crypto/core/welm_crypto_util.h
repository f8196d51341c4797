// The part of the crypto utility that needs no certificates and no stored keys.
#pragma once

#include "crypto_util.h"

class WelmCryptoUtil : public Welm::IQuroCryptoUtil {
 public:
  using CStringT = Welm::CStringT;
  using EncryptAlg = Welm::EncryptAlg;

  virtual ~WelmCryptoUtil() = default;

  bool DoSha256(const CStringT& bytes, CStringT& digest) override;
  bool DoSha256(const char* bytes, size_t length, CStringT& digest) override;
  bool DoSha256File(const CStringT& path, CStringT& digest) override;
  bool DoSha256FileInteractive(const CStringT& path, CStringT& digest, CancelCallback cancel,
                               void* context) override;

  bool DoHex(const CStringT& bytes, CStringT& text) override;
  bool HexToBin(const CStringT& text, CStringT& bytes) override;

  bool HmacSha256(const char* key, size_t keyLength, const char* message, size_t length,
                  char*& digest, size_t& digestLength) override;

  bool GenerateKeyPairs(EncryptAlgorithm algorithm, CStringT& publicKey, CStringT& privateKey,
                        int bits) override;
  bool GenerateAES256Key(CStringT& key) override;
  bool GenerateAES256KeyAndIv(CStringT& key, CStringT& iv) override;

  bool AES256_Encode(const CStringT& text, const CStringT& key, CStringT& encrypted, CStringT& iv,
                     int flag, EncryptAlg algorithm) override;
  bool AES256_Encode_1_Sensitive(const Welm::CSensitiveStringT& text, const CStringT& key,
                                 const CStringT& iv, CStringT& encrypted, int flag,
                                 EncryptAlg algorithm) override;
  bool AES256_Encode_1(const CStringT& text, const CStringT& key, const CStringT& iv,
                       CStringT& encrypted, int flag, EncryptAlg algorithm) override;
  bool AES256_Decode(const CStringT& encrypted, const CStringT& key, const CStringT& iv,
                     CStringT& text, int flag, EncryptAlg algorithm) override;

  bool AES128_EncodeSensitive(const Welm::CSensitiveStringT& text, const CStringT& key,
                              const CStringT& iv, CStringT& encrypted) override;
  bool AES128_Encode(const CStringT& text, const CStringT& key, const CStringT& iv,
                     CStringT& encrypted) override;
  bool AES128_Decode(const CStringT& encrypted, const CStringT& key, const CStringT& iv,
                     CStringT& text) override;

  bool EncryptData(const CStringT& text, const CStringT& publicKey, EncryptAlgorithm algorithm,
                   CStringT& encrypted) override;
  bool DecryptData(const CStringT& encrypted, const CStringT& privateKey,
                   EncryptAlgorithm algorithm, CStringT& text) override;

  bool Base64BinGUIDToUUID(const CStringT& text, CStringT& uuid) override;
  CStringT MaskSensitiveInfo(const CStringT& text) override;

  Welm::IQuroReadFileAndDecStream* MakeReadFileAndDecStream(const CStringT& path,
                                                            const CStringT& key, int blockSize,
                                                            EncryptAlg algorithm, int) override;
  void FreeReadFileAndDecStream(Welm::IQuroReadFileAndDecStream* stream) override;
  Welm::IQuroEncAndWrite2FileStream* MakeEncAndWrite2FileStream(
      const Welm::FileTargetDescriptor_s& target, const CStringT& key, int blockSize,
      EncryptAlg algorithm, int) override;
  void FreeEncAndWrite2FileStream(Welm::IQuroEncAndWrite2FileStream* stream) override;

  bool GZIP_Compress(const char* bytes, size_t length, char*& compressed,
                     size_t& compressedLength) override;
  bool GZIP_Decompress(const char* compressed, size_t length, char*& bytes,
                       size_t& bytesLength) override;
  void GZIP_FreeBuff(char* buffer, size_t length) override;

  // Nobody has described what these would do.
  bool AESGCM_GetStreamKey(const char*, size_t, const char*, size_t, int, char*, size_t) override {
    return false;
  }
  bool ZipDecompress(const CStringT&, const CStringT&) override { return false; }
  bool QuroWebGeneralEncode(const CStringT&, const CStringT&, CStringT&) override { return false; }
  bool QuroWebGeneralDecode(const CStringT&, const CStringT&, CStringT&) override { return false; }
  bool ExchangeKey_HandleRequest(EncryptAlgorithm, const CStringT&, const CStringT&,
                                 const CStringT&, CStringT&, CStringT&) override {
    return false;
  }
  bool ExchangeKey_HandleResponse(EncryptAlgorithm, const CStringT&, const CStringT&,
                                  const CStringT&, const CStringT&, CStringT&) override {
    return false;
  }

  // The same ciphers under names that say which one.
  bool Imp_AES256_Encode(const CStringT& text, const CStringT& key, CStringT& encrypted,
                         CStringT& iv, int flag) {
    return AES256_Encode(text, key, encrypted, iv, flag, EncryptAlg::Cbc);
  }
  bool Imp_AES256_Encode_1(const CStringT& text, const CStringT& key, const CStringT& iv,
                           CStringT& encrypted, int flag) {
    return AES256_Encode_1(text, key, iv, encrypted, flag, EncryptAlg::Cbc);
  }
  bool Imp_AES256_Decode(const CStringT& encrypted, const CStringT& key, const CStringT& iv,
                         CStringT& text, int flag) {
    return AES256_Decode(encrypted, key, iv, text, flag, EncryptAlg::Cbc);
  }
  bool Imp_AES256_GCM_Encode(const CStringT& text, const CStringT& key, CStringT& encrypted,
                             CStringT& iv, int flag) {
    return AES256_Encode(text, key, encrypted, iv, flag, EncryptAlg::Gcm);
  }
  bool Imp_AES256_GCM_Encode_1(const CStringT& text, const CStringT& key, const CStringT& iv,
                               CStringT& encrypted, int flag) {
    return AES256_Encode_1(text, key, iv, encrypted, flag, EncryptAlg::Gcm);
  }
  bool Imp_AES256_GCM_Decode(const CStringT& encrypted, const CStringT& key, const CStringT& iv,
                             CStringT& text, int flag) {
    return AES256_Decode(encrypted, key, iv, text, flag, EncryptAlg::Gcm);
  }
};
