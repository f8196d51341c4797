// What a certificate authority says about a certificate that it may have revoked, in the answer
// (OCSP) that the server sends along.
#pragma once

#include <string_view>

#include "platform/certificate.h"

typedef struct x509_store_st X509_STORE;

namespace qbtls {

enum class Revocation { NotAsked, NoAnswer, Good, Revoked, Unverified };

const char* ToText(Revocation revocation);

/// Unverified when the answer is damaged, stale, signed by somebody else or says nothing.
Revocation ReadAnswer(std::string_view answer, const CertificateChain& chain, X509_STORE* roots);

}  // namespace qbtls
