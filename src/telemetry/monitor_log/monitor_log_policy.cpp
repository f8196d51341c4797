#include "telemetry/monitor_log/monitor_log_policy.h"

#include <algorithm>
#include <optional>

#include "platform/json.h"
#include "platform/stores.h"

namespace NV_webservice {
namespace {

using Welm::CStringT;

constexpr char kKey[] = "monitor.log.policy.json";
constexpr char kSection[] = "db.section.minitor.log";  // stored values stand under this spelling

constexpr char kDefaultPolicy[] =
    R"({"ver": 1,"data":{"interval":30,)"
    R"("realtime":{"interval":30,"retry":30,"max":30,"limit":60,"items":""},)"
    R"("mid":{"interval":120,"retry":120,"max":120,"limit":200,"items":""},)"
    R"("low":{"interval":1800,"retry":1800,"max":1800,"limit":500}}})";

std::optional<MonitorLogPolicyEntry> ParseEntry(const Json::Value& json, int32_t priority) {
  MonitorLogPolicyEntry entry;
  entry.m_priority = priority;
  CStringT items, item;
  Welm::Take(json, {{"interval", entry.m_interval},
                    {"retry", entry.m_retry},
                    {"max", entry.m_max},
                    {"limit", entry.m_limit},
                    {"items", items}});
  if (entry.m_interval < 1 || entry.m_retry < 1) return {};

  for (int next = items.Tokenize(';', 0, item); next; next = items.Tokenize(';', next, item)) {
    if (!item.empty()) entry.m_items.insert(item);
  }
  return entry;
}

bool HasMembers(const Json::Value& json) {
  return json.isObject() && !json.empty();
}

}  // namespace

void MonitorLogPolicy::Load() {
  if (!m_entries.empty()) return;
  if (auto* const store = Welm::GetQuroAppPropDataApi()) Parse(store->Read(kKey, kSection), false);
  if (m_entries.empty()) Parse(kDefaultPolicy, false);
}

void MonitorLogPolicy::Parse(const CStringT& text, bool save) {
  Json::Value json, version, data, realtime, mid, low;
  if (!Welm::ParseJson(text, json)) return;
  Welm::Take(json, {{"ver", version}, {"data", data}});
  const CStringT versionText = version.isInt64() ? std::to_string(version.asInt64()) : "";
  if (!versionText.empty() && versionText == m_version) return;

  int32_t interval = m_uploadInterval;
  Welm::Take(data, {{"interval", interval}, {"realtime", realtime}, {"mid", mid}, {"low", low}});
  if (!HasMembers(realtime) || !HasMembers(mid)) return;
  const auto lowest = ParseEntry(low, kLowestPriority);
  if (!lowest) return;

  m_entries = {{kLowestPriority, *lowest}};
  if (auto entry = ParseEntry(realtime, 1)) m_entries[1] = std::move(*entry);
  if (auto entry = ParseEntry(mid, 2)) m_entries[2] = std::move(*entry);
  m_uploadInterval = interval;
  m_version = versionText;

  auto* const store = save ? Welm::GetQuroAppPropDataApi() : nullptr;
  if (store) store->WriteSoon(kKey, text, kSection);
}

const MonitorLogPolicyEntry& MonitorLogPolicy::GetEntryFor(const CStringT& eventKey) {
  Load();
  for (const auto& [priority, entry] : m_entries) {
    if (entry.m_items.contains(eventKey)) return entry;
  }
  return m_entries.at(kLowestPriority);
}

const MonitorLogPolicyEntry* MonitorLogPolicy::GetEntry(int32_t priority) const {
  const auto found = m_entries.find(priority);
  return found == m_entries.end() ? nullptr : &found->second;
}

bool HasPassed(Welm::Time since, int32_t seconds, Welm::Time now) {
  return now < since || (now - since).InSeconds() >= seconds;
}

bool IsUploadDue(const MonitorLogPolicy& policy, const UploadState& state, Welm::Time now) {
  const auto isTime = [&](const MonitorLogPolicyEntry& entry) {
    if (!state.lastFailure.IsNull()) return HasPassed(state.lastFailure, entry.m_retry, now);
    return !state.lastUpload.IsNull() && HasPassed(state.lastUpload, entry.m_interval, now);
  };
  const auto isDue = [&](const auto& waiting) {
    const auto& [priority, count] = waiting;
    const auto* const entry = policy.GetEntry(priority);
    return entry && (isTime(*entry) || (state.mayCountDecide && entry->m_max <= count));
  };
  const auto* const lowest = policy.GetEntry(kLowestPriority);
  return std::ranges::any_of(state.waiting, isDue) || (lowest && isTime(*lowest));
}

}  // namespace NV_webservice
