#include "core/endpoints.h"

#include <iterator>

namespace {

using Info = ServerDomainInfo;

constexpr Welm::CStringT Info::*kKept[] = {
    &Info::xmpp,
    &Info::nos,
    &Info::nosSSL,
    &Info::file,
    &Info::xmppDesktop,
    &Info::xmppMobile,
    &Info::pollingService,
    &Info::qpAlert,
    &Info::fileImage,
    &Info::async,
    &Info::webDomain,
    &Info::logDomain,
    &Info::meetingDomain,
    &Info::monitorDomain,
    &Info::otherDomain1,
    &Info::pbxWebDomain,
    &Info::webinarJidDomain,
    &Info::ucsDomain,
    &Info::nwsDomain,
    &Info::integrationDomain,
    &Info::onQuroDomain,
    &Info::asyncImDomain,
};

constexpr char kAbsent[] = "N/A";

/// As many as the first clients kept.
constexpr size_t kFewest = 14;

}  // namespace

Welm::CStringT WriteEndpoints(const ServerDomainInfo& info) {
  Welm::CStringT text;
  for (const auto member : kKept) {
    const Welm::CStringT& domain = info.*member;
    text += (domain.empty() ? kAbsent : domain) + ";";
  }
  return text;
}

bool ReadEndpoints(const Welm::CStringT& text, ServerDomainInfo& info) {
  size_t count = 0;
  Welm::CStringT token;
  for (int next = text.Tokenize(';', 0, token); next; next = text.Tokenize(';', next, token)) {
    const bool isDomain = !token.empty() && token != kAbsent;
    if (isDomain && count < std::size(kKept)) info.*kKept[count] = token;
    ++count;
  }
  return count >= kFewest;
}
