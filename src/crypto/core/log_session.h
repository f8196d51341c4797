// How a log file is sealed for the holder of the log key, whose public half stands in the
// deployment file.
//
// Each file has a random key of its own. To wrap it, an EC key is made on P-521 and thrown away
// after use:
//
//   secret       = ECDH of that key and the log key (66 bytes)
//   wrapping key = HKDF-SHA-256 of the secret, no salt, info "log file key" (32 bytes)
//   wrapped key  = IV (12 bytes), file key under AES-256-GCM (32 bytes), tag (16 bytes)
//
// The reader finds what he needs in a JSON object at the start of the file:
//
//   {"key": wrapped key, "point": public point of the EC key,
//    "recipient": SHA-256 of the log key's point, "version": "V01"}    (bytes in Base64)
#pragma once

#include <string_view>

#include "crypto/core/secret.h"

namespace qcryptor {

struct SessionInfo_s {
  crypto::Secret fileKey;
  Welm::CStringT point;
  Welm::CStringT wrappedKey;
  Welm::CStringT recipient;
};

/// For a public key as Base64 of an uncompressed point.
bool MakeSession(std::string_view publicKey, SessionInfo_s& session);

Welm::CStringT ComposeLogMetaInfo(std::string_view version, const SessionInfo_s& session);

}  // namespace qcryptor
