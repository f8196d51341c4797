// Keys in the forms in which they are stored and sent. Each reader gives null for what is no such
// key, and none asks on the terminal for a pass phrase, as OpenSSL does when left to itself.
#pragma once

#include <string_view>

#include "crypto/core/openssl_ptr.h"

namespace crypto {

constexpr char kP521[] = "secp521r1";
constexpr char kP256[] = "prime256v1";

/// A public key as certificates carry it.
KeyPtr ReadPublicKey(std::string_view der);
KeyPtr ReadRsaKey(std::string_view der);
/// A private key that doesn't name its curve counts as one of the given curve.
KeyPtr ReadEcKey(const char* curve, std::string_view der);
KeyPtr ReadPrivateKeyPem(std::string_view pem, std::string_view passPhrase);

/// The public key that is a point of the curve, compressed or not.
KeyPtr KeyFromPoint(const char* curve, std::string_view point);
/// And back, uncompressed.
std::string PointOf(EVP_PKEY* key);
bool IsOnCurve(const EVP_PKEY* key, const char* curve);

/// To be given to every PEM reader, with a string_view of the pass phrase or with null.
int GivePassPhrase(char* buffer, int size, int writing, void* passPhrase);

/// What the owner of one key and the owner of the other both can compute, and nobody else.
bool EcdhSharedSecret(EVP_PKEY* own, EVP_PKEY* peer, std::string& secret);

}  // namespace crypto
