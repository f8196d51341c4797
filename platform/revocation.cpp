#include "platform/revocation.h"

#include <openssl/ocsp.h>

namespace qbtls {
namespace {

constexpr long kClockDifference = 5 * 60;  // seconds that clocks may differ
constexpr long kAnyAge = -1;

template <class T, void (*Free)(T*)>
struct FreeWith {
  void operator()(T* object) const { Free(object); }
};
template <class T, void (*Free)(T*)>
using Owned = std::unique_ptr<T, FreeWith<T, Free>>;

/// Whether an answer speaks of this certificate. Authorities choose the hash that names it.
bool IsAbout(const OCSP_SINGLERESP* answer, const Certificate& leaf, const Certificate& issuer) {
  auto* id = const_cast<OCSP_CERTID*>(OCSP_SINGLERESP_get0_id(answer));
  ASN1_OBJECT* hash = nullptr;
  OCSP_id_get0_info(nullptr, &hash, nullptr, nullptr, id);
  const EVP_MD* const digest = EVP_get_digestbyobj(hash);
  if (!digest) return false;
  const Owned<OCSP_CERTID, OCSP_CERTID_free> expected(
      OCSP_cert_to_id(digest, leaf.Get(), issuer.Get()));
  return expected && OCSP_id_cmp(expected.get(), id) == 0;
}

bool IsSigned(OCSP_BASICRESP* answers, const CertificateChain& chain, X509_STORE* roots) {
  // The authority itself may have signed; its certificate is not in the answer then, nor are those
  // between it and the root.
  STACK_OF(X509)* known = sk_X509_new_null();
  for (size_t i = 1; chain.At(i); ++i) sk_X509_push(known, chain.At(i)->Get());
  const bool is_signed = OCSP_basic_verify(answers, known, roots, 0) == 1;
  sk_X509_free(known);
  return is_signed;
}

}  // namespace

const char* ToText(Revocation revocation) {
  switch (revocation) {
    case Revocation::NotAsked:
      return "not asked";
    case Revocation::NoAnswer:
      return "no answer";
    case Revocation::Good:
      return "good";
    case Revocation::Revoked:
      return "revoked";
    case Revocation::Unverified:
      break;
  }
  return "unverified";
}

Revocation ReadAnswer(std::string_view answer, const CertificateChain& chain, X509_STORE* roots) {
  const auto* bytes = reinterpret_cast<const unsigned char*>(answer.data());
  const Owned<OCSP_RESPONSE, OCSP_RESPONSE_free> response(
      d2i_OCSP_RESPONSE(nullptr, &bytes, long(answer.size())));
  if (!response || !chain.IssuerCertificate()) return Revocation::Unverified;
  const Owned<OCSP_BASICRESP, OCSP_BASICRESP_free> answers(
      OCSP_response_get1_basic(response.get()));
  if (!answers || !IsSigned(answers.get(), chain, roots)) return Revocation::Unverified;

  for (int i = 0; i < OCSP_resp_count(answers.get()); ++i) {
    OCSP_SINGLERESP* single = OCSP_resp_get0(answers.get(), i);
    if (!IsAbout(single, *chain.LeafCertificate(), *chain.IssuerCertificate())) continue;
    ASN1_GENERALIZEDTIME *since = nullptr, *until = nullptr;
    const int status = OCSP_single_get0_status(single, nullptr, nullptr, &since, &until);
    if (!OCSP_check_validity(since, until, kClockDifference, kAnyAge)) continue;
    if (status == V_OCSP_CERTSTATUS_REVOKED) return Revocation::Revoked;
    if (status == V_OCSP_CERTSTATUS_GOOD) return Revocation::Good;
  }
  return Revocation::Unverified;
}

}  // namespace qbtls
