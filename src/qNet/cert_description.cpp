#include "qNet/cert_description.h"

namespace {

struct Property {
  std::string_view key;
  Welm::CStringT CertItem::*field;
};
constexpr Property kProperties[] = {
    {"SN", &CertItem::serialNumber},
    {"Subject", &CertItem::subject},
    {"SubjectOrgName", &CertItem::subjectOrgName},
    {"Issuer", &CertItem::issuer},
    {"IssuerOrgName", &CertItem::issuerOrgName},
    {"ValidStart", &CertItem::validStart},
    {"ValidExpiry", &CertItem::validExpiry},
    {"CA FingerPrint", &CertItem::caFingerPrint},
    {"Request Host", &CertItem::requestHost},
    {"Error", &CertItem::error},
    {"DNS Names", &CertItem::dnsNames},
};

}  // namespace

CertItem ReadCertDescription(const Welm::CStringT& description) {
  CertItem item;
  Welm::CStringT token;
  for (int next = 0; (next = description.Tokenize(';', next, token));) {
    const size_t colon = token.find(':');
    if (colon == token.npos) continue;
    const std::string_view key = std::string_view(token).substr(0, colon);
    const Welm::CStringT value = token.substr(colon + 1);

    // The certificate's own texts come later, and none of them may name another fingerprint.
    if (key == "FingerPrint" && item.fingerPrint.empty()) item.fingerPrint = value;
    if (key == "Subject") item.dnsNames = value;
    for (const Property& property : kProperties) {
      if (key == property.key) item.*property.field = value;
    }
  }
  return item.fingerPrint.empty() ? CertItem() : item;
}
