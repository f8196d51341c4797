#include "platform/certificate.h"

#include <openssl/ct.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include <algorithm>

using Welm::CStringT;

namespace qbtls {
namespace {

CStringT DateText(const tm& date) {
  char text[32];
  return CStringT(text, strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S UTC", &date));
}

CStringT DateText(const ASN1_TIME* time) {
  tm date{};
  return ASN1_TIME_to_tm(time, &date) == 1 ? DateText(date) : CStringT();
}

CStringT Utf8(const ASN1_STRING* text) {
  unsigned char* bytes = nullptr;
  const int length = ASN1_STRING_to_UTF8(&bytes, text);
  CStringT utf8(reinterpret_cast<char*>(bytes), length > 0 ? size_t(length) : 0);
  OPENSSL_free(bytes);
  return utf8;
}

/// One part of a name, such as its organisation; empty when it has none.
CStringT NamePart(const X509_NAME* name, int part) {
  const int at = X509_NAME_get_index_by_NID(name, part, -1);
  return at < 0 ? CStringT() : Utf8(X509_NAME_ENTRY_get_data(X509_NAME_get_entry(name, at)));
}

CStringT SerialNumber(const X509* certificate) {
  BIGNUM* number = ASN1_INTEGER_to_BN(X509_get0_serialNumber(certificate), nullptr);
  char* digits = BN_bn2hex(number);
  const CStringT text(digits);
  OPENSSL_free(digits);
  BN_free(number);
  return text;
}

CStringT DnsNames(const X509* certificate) {
  auto* names = static_cast<GENERAL_NAMES*>(
      X509_get_ext_d2i(certificate, NID_subject_alt_name, nullptr, nullptr));
  CStringT list;
  for (int i = 0; i < sk_GENERAL_NAME_num(names); ++i) {
    const GENERAL_NAME* name = sk_GENERAL_NAME_value(names, i);
    if (name->type != GEN_DNS) continue;
    if (!list.empty()) list += ',';
    list += Utf8(name->d.dNSName);
  }
  GENERAL_NAMES_free(names);
  return list;
}

/// The server chooses these texts. None of them may end its value and begin another key, or
/// another line of the log.
CStringT Harmless(CStringT value) {
  for (char& c : value) {
    if (c == ';') c = ',';
    if (static_cast<unsigned char>(c) < ' ') c = ' ';
  }
  return value;
}

}  // namespace

CStringT SignedCertificateTimestamp::FormattedTimestamp() const {
  const time_t seconds = time.ToTimeT();
  tm date{};
  gmtime_r(&seconds, &date);
  return DateText(date);
}

Certificate::Certificate(X509* certificate) : m_certificate(certificate, X509_free) {
  X509_up_ref(certificate);
}

CStringT Certificate::FingerPrint() const {
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned length = 0;
  X509_digest(Get(), EVP_sha256(), digest, &length);
  char digits[2 * EVP_MAX_MD_SIZE + 1];
  OPENSSL_buf2hexstr_ex(digits, sizeof digits, nullptr, digest, length, '\0');
  return digits;
}

CStringT Certificate::ToPEM() const {
  BIO* memory = BIO_new(BIO_s_mem());
  PEM_write_bio_X509(memory, Get());
  char* bytes = nullptr;
  const long length = BIO_get_mem_data(memory, &bytes);
  const CStringT pem(bytes, size_t(length));
  BIO_free(memory);
  return pem;
}

CStringT Certificate::DebugSummary() const {
  return Harmless("subject " + NamePart(X509_get_subject_name(Get()), NID_commonName) +
                  ", issuer " + NamePart(X509_get_issuer_name(Get()), NID_commonName) +
                  ", serial " + SerialNumber(Get()) + ", valid from " +
                  DateText(X509_get0_notBefore(Get())) + " to " +
                  DateText(X509_get0_notAfter(Get())) + ", fingerprint " + FingerPrint());
}

std::vector<SignedCertificateTimestamp> Certificate::Timestamps() const {
  auto* list =
      static_cast<STACK_OF(SCT)*>(X509_get_ext_d2i(Get(), NID_ct_precert_scts, nullptr, nullptr));
  std::vector<SignedCertificateTimestamp> timestamps;
  for (int i = 0; i < sk_SCT_num(list); ++i) {
    const auto milliseconds = int64_t(SCT_get_timestamp(sk_SCT_value(list, i)));
    timestamps.push_back({Welm::Time::FromTimeTInMS(milliseconds)});
  }
  SCT_LIST_free(list);
  return timestamps;
}

CStringT CertificateChain::LegacyLeafStringFormat(const CStringT& serverName, int32_t error) const {
  const Certificate* leaf = LeafCertificate();
  if (!leaf) return {};
  const Certificate* authority = IssuerCertificate();
  const X509_NAME* subject = X509_get_subject_name(leaf->Get());
  const X509_NAME* issuer = X509_get_issuer_name(leaf->Get());

  // Readers look for "FingerPrint:" first and go on from there, so everything stands behind it. A
  // later key wins: "DNS Names" replaces what readers take from "Subject".
  const std::pair<const char*, CStringT> properties[] = {
      {"FingerPrint", leaf->FingerPrint()},
      {"Subject", NamePart(subject, NID_commonName)},
      {"SubjectOrgName", NamePart(subject, NID_organizationName)},
      {"SN", SerialNumber(leaf->Get())},
      {"Issuer", NamePart(issuer, NID_commonName)},
      {"IssuerOrgName", NamePart(issuer, NID_organizationName)},
      {"ValidStart", DateText(X509_get0_notBefore(leaf->Get()))},
      {"ValidExpiry", DateText(X509_get0_notAfter(leaf->Get()))},
      {"CA FingerPrint", authority ? authority->FingerPrint() : CStringT()},
      {"Request Host", serverName},
      {"Error", std::to_string(error)},
      {"DNS Names", DnsNames(leaf->Get())},
  };
  CStringT text;
  for (const auto& [key, value] : properties) {
    if (!value.empty()) text += key + (":" + Harmless(value)) + ';';
  }
  return text;
}

}  // namespace qbtls
