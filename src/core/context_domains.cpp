// What servers have announced, as the hub hands it over.
#include "core/context.h"

void CNVWebServiceContext::SetDomainRecord(int32_t kind, const ServerDomainInfo& info) {
  if (kind != 0 && kind != 1) return;
  user.domains[kind] = info;
  if (kind == 1) RememberMeetingOption();
}

MonitorLogCollectorConfig CNVWebServiceContext::GetCollectionOption(int32_t channel) const {
  if (channel != 3 && channel != 4) return {};
  const MonitorLogCollectorConfig& own = user.domains[channel == 4].collectionOption;
  if (!own.m_url.empty()) return own;
  if (channel == 3 && !m_lastMeetingOption.m_url.empty()) return m_lastMeetingOption;
  MonitorLogCollectorConfig nowhere;
  nowhere.m_imPerfLogOff = own.m_imPerfLogOff;  // concerns a log that goes elsewhere
  return nowhere;
}

void CNVWebServiceContext::SetCollectionOption(int32_t channel,
                                               const MonitorLogCollectorConfig& option) {
  if (channel != 3 && channel != 4) return;
  user.domains[channel == 4].collectionOption = option;
  if (channel == 4) RememberMeetingOption();
}

void CNVWebServiceContext::RememberMeetingOption() {
  const MonitorLogCollectorConfig& option = user.domains[1].collectionOption;
  if (!option.m_url.empty()) m_lastMeetingOption = option;
}
