// Which host serves what. The web server announces it when a user signs in or joins a meeting.
#pragma once

#include "platform/text.h"
#include "telemetry/monitor_log_collector_config.h"

namespace com::norvane::webapp::proto {
class ServerDomain;
}

struct ServerDomainInfo {
  Welm::CStringT xmpp, nos, nosSSL, file, xmppDesktop, xmppMobile, pollingService, qpAlert;
  Welm::CStringT fileImage, async, webDomain, logDomain, meetingDomain, monitorDomain, otherDomain1;
  Welm::CStringT pbxWebDomain, webinarJidDomain, ucsDomain, nwsDomain, integrationDomain;
  Welm::CStringT onQuroDomain, emailDomain, dasJoinDomain, collectionUrl, xmsDomain, jidDomain;
  Welm::CStringT pelkaIndexUrl, asyncImDomain;
  MonitorLogCollectorConfig collectionOption;
  Welm::CStringT qdmDomain, xaigDomain, quroEventsTabUrl, openCalendarDomain, nlpDomain, qccDomain;
  Welm::CStringT otherDomain2, xhtsDomain, otherDomain3, udmsDomain;

  /// Takes over what the message has; the rest keeps its values.
  static void FromServerDomain(const com::norvane::webapp::proto::ServerDomain& message,
                               ServerDomainInfo& info);
};
