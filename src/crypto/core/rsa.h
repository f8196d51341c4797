// RSA-OAEP, by which a short secret reaches the holder of a private key.
#pragma once

#include <openssl/types.h>

#include <string>
#include <string_view>

#include "platform/text.h"

namespace crypto {

bool RsaEncrypt(EVP_PKEY* publicKey, std::string_view text, std::string& encrypted);
bool RsaDecrypt(EVP_PKEY* privateKey, std::string_view encrypted, std::string& text);

/// For a public key in DER.
bool RsaEncrypt(std::string_view publicKey, std::string_view text, std::string& encrypted);

/// The DER form of a public key that is given as PEM text; empty when it is none.
Welm::CStringT PublicKeyFromPem(std::string_view pem);

/// Both in DER.
bool MakeRsaKeys(int bits, std::string& publicKey, std::string& privateKey);

}  // namespace crypto
