#include "qWebService/server_domains.h"

#include <response.pb.h>

#include <iterator>

namespace {

using com::norvane::webapp::proto::ServerDomain;

/// A text of the record, and where a server's message has it.
struct Row {
  Welm::CStringT ServerDomainInfo::*text;
  bool (ServerDomain::*has)() const = nullptr;
  const std::string& (ServerDomain::*get)() const = nullptr;
};

using Info = ServerDomainInfo;
using Message = ServerDomain;

/// In the order in which the client keeps them.
constexpr Row kKeptRows[] = {
    {&Info::xmpp, &Message::has_xmpp, &Message::xmpp},
    {&Info::nos, &Message::has_nos, &Message::nos},
    {&Info::nosSSL, &Message::has_nosssl, &Message::nosssl},
    {&Info::file, &Message::has_file, &Message::file},
    {&Info::xmppDesktop, &Message::has_xmppdesktop, &Message::xmppdesktop},
    {&Info::xmppMobile, &Message::has_xmppmobile, &Message::xmppmobile},
    {&Info::pollingService, &Message::has_pollingservice, &Message::pollingservice},
    {&Info::qpAlert, &Message::has_qpalert, &Message::qpalert},
    {&Info::fileImage, &Message::has_fileimage, &Message::fileimage},
    {&Info::async, &Message::has_async, &Message::async},
    {&Info::webDomain, &Message::has_webdomain, &Message::webdomain},
    {&Info::logDomain, &Message::has_logdomain, &Message::logdomain},
    {&Info::meetingDomain, &Message::has_meetingdomain, &Message::meetingdomain},
    {&Info::monitorDomain, &Message::has_monitordomain, &Message::monitordomain},
    {&Info::otherDomain1},
    {&Info::pbxWebDomain, &Message::has_pbxwebdomain, &Message::pbxwebdomain},
    {&Info::webinarJidDomain, &Message::has_webinarjiddomain, &Message::webinarjiddomain},
    {&Info::ucsDomain, &Message::has_ucsdomain, &Message::ucsdomain},
    {&Info::nwsDomain, &Message::has_nwsdomain, &Message::nwsdomain},
    {&Info::integrationDomain, &Message::has_integrationdomain, &Message::integrationdomain},
    {&Info::onQuroDomain, &Message::has_onqurodomain, &Message::onqurodomain},
    {&Info::asyncImDomain, &Message::has_asyncimdomain, &Message::asyncimdomain},
};

constexpr Row kOtherRows[] = {
    {&Info::emailDomain, &Message::has_emaildomain, &Message::emaildomain},
    {&Info::dasJoinDomain, &Message::has_dasjoindomain, &Message::dasjoindomain},
    {&Info::collectionUrl, &Message::has_collectionurl, &Message::collectionurl},
    {&Info::xmsDomain, &Message::has_xmsdomain, &Message::xmsdomain},
    {&Info::jidDomain, &Message::has_jiddomain, &Message::jiddomain},
    {&Info::pelkaIndexUrl, &Message::has_pelkaindexurl, &Message::pelkaindexurl},
    {&Info::qdmDomain, &Message::has_qdmdomain, &Message::qdmdomain},
    {&Info::xaigDomain, &Message::has_xaigdomain, &Message::xaigdomain},
    {&Info::quroEventsTabUrl, &Message::has_quroeventstaburl, &Message::quroeventstaburl},
    {&Info::openCalendarDomain, &Message::has_opencalendardomain, &Message::opencalendardomain},
    {&Info::nlpDomain, &Message::has_nlpdomain, &Message::nlpdomain},
    {&Info::qccDomain, &Message::has_qccdomain, &Message::qccdomain},
    {&Info::xhtsDomain, &Message::has_xhtsdomain, &Message::xhtsdomain},
    {&Info::udmsDomain, &Message::has_udmsdomain, &Message::udmsdomain},
};

void ReadCollectionOption(const com::norvane::webapp::proto::CollectionOption& message,
                          MonitorLogCollectorConfig& option) {
  if (message.has_collectionurl()) option.m_url = message.collectionurl();
  if (message.has_boolvalue2()) option.m_collectionOn = message.boolvalue2();
  if (message.has_boolvalue3()) option.m_monitorLogOff = message.boolvalue3();
  if (message.has_boolvalue4()) option.m_extra1 = message.boolvalue4();
  if (message.has_boolvalue5()) option.m_imPerfLogOff = message.boolvalue5();
}

constexpr char kAbsent[] = "N/A";

/// As many as the first clients kept.
constexpr size_t kFewestEndpoints = 14;

}  // namespace

void ServerDomainInfo::FromServerDomain(const ServerDomain& message, ServerDomainInfo& info) {
  const auto read = [&](const Row& row) {
    if (row.has && (message.*row.has)()) info.*row.text = (message.*row.get)();
  };
  for (const Row& row : kKeptRows) read(row);
  for (const Row& row : kOtherRows) read(row);
  if (message.has_collectionoption()) {
    ReadCollectionOption(message.collectionoption(), info.collectionOption);
  }
}

Welm::CStringT WriteEndpoints(const ServerDomainInfo& info) {
  Welm::CStringT text;
  for (const Row& row : kKeptRows) {
    const Welm::CStringT& domain = info.*row.text;
    text += (domain.empty() ? kAbsent : domain) + ";";
  }
  return text;
}

bool ReadEndpoints(const Welm::CStringT& text, ServerDomainInfo& info) {
  size_t count = 0;
  Welm::CStringT token;
  for (int next = text.Tokenize(';', 0, token); next; next = text.Tokenize(';', next, token)) {
    const bool isDomain = !token.empty() && token != kAbsent;
    if (isDomain && count < std::size(kKeptRows)) info.*kKeptRows[count].text = token;
    ++count;
  }
  return count >= kFewestEndpoints;
}
