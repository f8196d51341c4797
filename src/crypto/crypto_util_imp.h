// The crypto utility: the one object through which host and module reach encodings, hashes,
// ciphers, certificates and protected texts. Making one costs next to nothing, so whoever needs it
// for a single call makes it on the stack.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "crypto/core/secret.h"
#include "crypto/core/welm_crypto_util.h"
#include "data_protector.h"
#include "e2e_crypt_util.h"
#include "mem_log_encryptor.h"

namespace crypto {
struct CertContext;
}

namespace NV_webservice {

class QuroCryptoUtilImp : public WelmCryptoUtil,
                          public IE2ECryptUtil,
                          public quro_data::IDataProtector,
                          public IMemLogEncryptor {
 public:
  QuroCryptoUtilImp();
  ~QuroCryptoUtilImp() override;
  QuroCryptoUtilImp(const QuroCryptoUtilImp&) = delete;

  // Encodings

  bool Base64Encode(const char* bytes, size_t length, char*& text, size_t& textLength) override;
  bool Base64Decode(const char* text, size_t length, char*& bytes, size_t& count) override;
  bool Base64DecodeExact(const char* text, size_t length, char*& bytes, size_t& count) override;
  bool Base64DecodeUnpadded(const char* text, size_t length, char*& bytes, size_t& count) override;
  bool Base64EncodeString(const CStringT& bytes, size_t count, CStringT& text,
                          size_t& length) override;
  bool Base64DecodeString(const CStringT& text, size_t count, CStringT& bytes,
                          size_t& length) override;
  bool Base64DecodeStringExact(const CStringT& text, size_t count, CStringT& bytes,
                               size_t& length) override;
  void FreeBuffer(char* buffer) override { delete[] buffer; }

  bool UrlEscape(const CStringT& text, CStringT& escaped) override;
  bool UrlUnescape(const CStringT& escaped, CStringT& text, bool plusAsSpace) override;
  bool Base64UrlEncode(const CStringT& bytes, CStringT& text) override;
  bool Base64UrlDecode(const CStringT& text, CStringT& bytes) override;

  bool LocalDBEncode(const CStringT& text, CStringT& encoded, int mode) override;
  bool LocalDBDecode(const CStringT& encoded, CStringT& text, int mode) override;
  bool LocalDBDecodeLegacy(const CStringT& encoded, CStringT& text) override {
    return LocalDBDecode(encoded, text, 0);
  }
  bool EncodeLocalData(const CStringT& text, CStringT& out, int mode) override {
    return LocalDBEncode(text, out, mode);
  }
  bool DecodeLocalData(const CStringT& text, CStringT& out, int mode) override {
    return LocalDBDecode(text, out, mode);
  }

  // Protected texts

  using WelmCryptoUtil::HmacSha256;
  bool HmacSha256(const CStringT& key, const CStringT& message, CStringT& digest) override;

  bool ProtectSensitiveData(const CStringT& text, CStringT& out, int mode) override {
    return ProtectData(text, out, mode);
  }
  bool ProtectData(const CStringT& text, CStringT& out, int mode) override;
  bool UnprotectData(const CStringT& text, CStringT& out, int mode) override;
  bool HasProtectionKey(int mode) override { return mode == 1 && !m_secondKey.empty(); }
  const CStringT& GetKeyFingerprint() override { return m_keyFingerprint; }
  bool SetProtectionSecrets(const CStringT& secret, const CStringT& secondSecret) override;
  bool IsKeyReady() override;
  /// Has the same secrets, for use on another thread.
  std::shared_ptr<quro_data::IDataProtector> CopyProtector() const;

  // Keys and certificates

  bool SignData(const CStringT& data, const CStringT& privateKey, int keyKind,
                CStringT& signature) override;
  bool VerifySignature(const CStringT& data, const CStringT& signature, const CStringT& publicKey,
                       int keyKind) override;
  bool GenerateKeyPairAndCSR(int keyKind, const CStringT& commonName, const CStringT& passPhrase,
                             CStringT& request, CStringT& key) override;
  bool SignCSR(const CStringT& issuerKey, const CStringT& passPhrase, const CStringT& request,
               const CStringT& issuerCertificate, CStringT& certificate) override;

  bool InitCertContext(int keyKind, const std::vector<std::string>& trusted) override;
  bool ReleaseCertContext() override;
  bool LoadLocalCertAndKey(const CStringT& certificate, const CStringT& privateKey,
                           const CStringT& passPhrase, bool& expiring) override;

  // Messages for a peer

  bool EncryptAndSignForPeer(const CStringT& peerCertificate, const CStringT& peerIdentity,
                             const CStringT& text, CStringT& encrypted, CStringT& signature,
                             CStringT& sharedSecret) override;
  bool VerifyAndDecryptFromPeer(const CStringT& peerCertificate, const CStringT& peerIdentity,
                                const CStringT& encrypted, const CStringT& signature,
                                CStringT& text, CStringT& sharedSecret) override;
  bool EncryptWithSharedSecret(const CStringT& text, const CStringT& sharedSecret,
                               CStringT& encrypted) override;
  bool DecryptWithSharedSecret(const CStringT& encrypted, const CStringT& sharedSecret,
                               CStringT& text) override;
  bool DerivePeerSharedSecret(const CStringT& peerCertificate, const CStringT& peerIdentity,
                              CStringT& sharedSecret) override;

  // End-to-end encryption

  bool EncryptE2EMessage(const E2EMessageKeyInfo& info, E2EMessageRecord& record) override;
  bool DecryptE2EMessage(const E2EMessageKeyInfo& info, E2EMessageRecord& record) override;
  bool EncryptAndSignE2EData(const E2EDataKeyInfo& info, E2EDataRecord& record) override;
  bool VerifyAndDecryptE2EData(const E2EDataKeyInfo& info, E2EDataRecord& record) override;
  bool DeriveE2EKey(const E2EDataKeyInfo& info, CStringT& key, CStringT& iv, bool makeIv) override;

  // Log files

  bool EncryptLogFile(const CStringT& source, const CStringT& target) override;

 private:
  /// Fills the record's shared secret, too, when it is still empty.
  bool DeriveMessageKey(const E2EMessageKeyInfo& info, E2EMessageRecord& record,
                        crypto::Secret& key);
  /// Whose key opens the message; null when the key that came with it can't be used.
  const crypto::CertContext* ReceiverContext(const E2EMessageKeyInfo& info);

  std::unique_ptr<crypto::CertContext> m_context;  // null until InitCertContext
  // One for each receiver certificate that messages were opened with.
  std::map<CStringT, std::unique_ptr<crypto::CertContext>> m_receivers;
  int32_t m_contextKind = 1;
  std::vector<std::string> m_trusted;  // PEM texts

  crypto::Secret m_protectionKey;
  crypto::Secret m_protectionIv;
  CStringT m_keyFingerprint;
  crypto::Secret m_secondKey;
};

}  // namespace NV_webservice
