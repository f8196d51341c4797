// Signatures over the SHA-256 of what is signed: ECDSA in DER form, or RSA with PKCS#1 v1.5.
#pragma once

#include <openssl/types.h>

#include <string>
#include <string_view>

namespace crypto {

/// What receivers have ready for a signature.
constexpr size_t kSignatureRoom = 1024;

/// Key kinds as in IQuroCryptoUtil::KeyKind. False when the key is of another kind, or when the
/// signature would be longer than `room`.
bool SignDigest(int kind, EVP_PKEY* key, std::string_view data, size_t room,
                std::string& signature);
bool VerifyDigestSignature(int kind, EVP_PKEY* key, std::string_view data,
                           std::string_view signature);

}  // namespace crypto
