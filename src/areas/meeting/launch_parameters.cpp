#include "areas/meeting/launch_parameters.h"

#include <response.pb.h>

#include <algorithm>

#include "crypto/core/gzip.h"
#include "model/base64_message.h"
#include "model/meeting_item.h"
#include "serialize/record.h"

using com::norvane::webapp::proto::LaunchConfParameter;

namespace NV_webservice {

namespace {

template <class Items>
auto Find(Items& items, const Welm::CStringT& key, const Welm::CStringT& section) {
  return std::ranges::find_if(items, [&](const LaunchRecordItem& item) {
    return item.key == key && item.section == section;
  });
}

}  // namespace

// Its message.

void CQuroLaunchConfParameter::ReadFromProto(const LaunchConfParameter& message) {
  FromProtoToData(message, *this);
  if (message.has_meeting()) {
    auto item = std::make_shared<CNVMeetingItem>(m_hub);
    item->ReadFromProto(message.meeting());
    SetMeetingItem(std::move(item));
  }
  if (message.has_meetingitemtime()) {
    m_itemTime = Welm::Time::FromTimeT(message.meetingitemtime());
  }
  if (message.has_profile()) {
    CNVUserProfile profile;
    profile.ReadFromProto(message.profile());
    SetUserProfile(&profile);
  }
  Text spotId;
  if (m_item && GetRecordValue("si.spotid", spotId, kLaunchSection)) m_item->SetSpotId(spotId);

  const std::lock_guard lock(m_mutex);
  for (const auto& proxies : message.sdkcontext().proxyservermaps()) {
    if (proxies.host().empty() || m_proxyServers.contains(proxies.host())) continue;
    Append(proxies.servers(), m_proxyServers[proxies.host()]);
  }
}

bool CQuroLaunchConfParameter::WriteToProto(LaunchConfParameter& message) const {
  FromDataToProto(*this, message);
  if (m_item) {
    auto* const meeting = dynamic_cast<CNVMeetingItem*>(m_item.get());
    if (!meeting) return false;
    meeting->WriteToProto(*message.mutable_meeting(), false);
    message.set_meetingitemtime(m_itemTime.ToTimeT());
  }
  if (m_profile) m_profile->WriteToProto(*message.mutable_profile());

  const std::lock_guard lock(m_mutex);
  for (const auto& [host, servers] : m_proxyServers) {
    auto& proxies = *message.mutable_sdkcontext()->add_proxyservermaps();
    proxies.set_host(Utf8(host));
    Put(servers, proxies.mutable_servers(), How::All);
  }
  return true;
}

bool CQuroLaunchConfParameter::ParseFromBuffer(const std::string& bytes) {
  LaunchConfParameter message;
  if (!ParseProtoFromBuffer(message, bytes)) return false;
  ReadFromProto(message);
  return true;
}

bool CQuroLaunchConfParameter::SerializeToBuffer(std::string& bytes) const {
  LaunchConfParameter message;
  bytes.clear();
  return WriteToProto(message) && SerializeProtoToBuffer(message, bytes);
}

bool CQuroLaunchConfParameter::ParseFromBase64(const Text& text) {
  LaunchConfParameter message;
  if (!FromBase64(text, message)) return false;
  ReadFromProto(message);
  return true;
}

bool CQuroLaunchConfParameter::SerializeToBase64(Text& text) const {
  LaunchConfParameter message;
  return WriteToProto(message) && ToBase64(message, text);
}

bool CQuroLaunchConfParameter::ParseFromCompressedBase64(const Text& text) {
  std::string compressed, bytes;
  return m_hub && crypto::FromBase64(text, compressed) && crypto::Gunzip(compressed, bytes) &&
         ParseFromBuffer(bytes);
}

bool CQuroLaunchConfParameter::SerializeToCompressedBase64(Text& text) const {
  std::string bytes, compressed;
  if (!m_hub || !SerializeToBuffer(bytes) || !crypto::Gzip(bytes, compressed)) return false;
  text = crypto::ToBase64(compressed);
  return true;
}

// The meeting.

void CQuroLaunchConfParameter::SetMeetingItem(std::shared_ptr<quro_data::INVMeetingItem> item) {
  m_item = std::move(item);
  m_itemTime = Welm::Time::Now();
}

bool CQuroLaunchConfParameter::IsMeetingItemStale() const {
  constexpr int kNeverStale = 39;
  if (!m_item || m_itemTime.IsNull() || (m_item->GetMeetingField9() >> kNeverStale & 1)) {
    return false;
  }
  return (Welm::Time::Now() - m_itemTime).InSeconds() > m_item->GetMeetingField175();
}

// Single values.

void CQuroLaunchConfParameter::SetFlag(int bit, int32_t on) {
  const int64_t mask = int64_t(1) << bit;
  flags = on ? flags | mask : flags & ~mask;
}

int32_t CQuroLaunchConfParameter::GetFlags1And2(int32_t& second) const {
  second = flags & 4;
  return flags & 2;
}

void CQuroLaunchConfParameter::SetFlags1And2(int32_t first, int32_t second) {
  SetFlag(1, first);
  SetFlag(2, second);
}

void CQuroLaunchConfParameter::ClearBreakoutInfo() {
  SetBoID("");
  SetBoToken("");
  SetBoTitle("");
  SetBoolField48(0);
  SetBoolField50(0);
  SetBoAssignData("");
}

std::map<Welm::CStringT, std::vector<ProxyServerEntry>>
CQuroLaunchConfParameter::GetProxyServerMap() const {
  const std::lock_guard lock(m_mutex);
  return m_proxyServers;
}

bool CQuroLaunchConfParameter::SetProxyServers(const Text& host,
                                               const std::vector<ProxyServerEntry>& servers) {
  if (host.empty()) return false;
  const std::lock_guard lock(m_mutex);
  m_proxyServers = {{host, servers}};
  return true;
}

bool CQuroLaunchConfParameter::HasProxyServers(const Text& host) const {
  const std::lock_guard lock(m_mutex);
  return !host.empty() && m_proxyServers.contains(host);
}

void CQuroLaunchConfParameter::SetRecordValue(const Text& key, const Text& value,
                                              const Text& section) {
  const auto item = Find(recordItems, key, section);
  if (item != recordItems.end()) {
    item->value = value;
  } else {
    recordItems.push_back({key, value, section});
  }
}

bool CQuroLaunchConfParameter::GetRecordValue(const Text& key, Text& value,
                                              const Text& section) const {
  const auto item = Find(recordItems, key, section);
  if (item == recordItems.end()) return false;
  value = item->value;
  return true;
}

bool CQuroLaunchConfParameter::RemoveRecordValue(const Text& key, const Text& section) {
  const auto item = Find(recordItems, key, section);
  if (item == recordItems.end()) return false;
  recordItems.erase(item);
  return true;
}

}  // namespace NV_webservice
