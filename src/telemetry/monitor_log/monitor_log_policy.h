// When a channel uploads what it holds. The server sends the policy; it is kept for the next start.
#pragma once

#include <map>
#include <set>

#include "platform/text.h"
#include "platform/time.h"

namespace NV_webservice {

/// The most urgent is 1.
constexpr int32_t kLowestPriority = 3;

/// What holds for items of one priority; times are in seconds.
struct MonitorLogPolicyEntry {
  int32_t m_priority = 0;
  int32_t m_interval = 0;            // from one upload to the next
  int32_t m_retry = 0;               // from a failed upload to the next
  int32_t m_max = 0;                 // so many waiting items are too many to wait any longer
  int32_t m_limit = 0;               // kept for those who read the policy
  std::set<Welm::CStringT> m_items;  // the keys of the items that have this priority
};

class MonitorLogPolicy {
 public:
  /// Applies the stored policy or else the built-in one, unless there is one already.
  void Load();
  /// Replaces the policy by another version of it. A text that is no policy changes nothing.
  void Parse(const Welm::CStringT& text, bool save);

  /// What holds for the item with that key; the lowest priority when no entry names it.
  const MonitorLogPolicyEntry& GetEntryFor(const Welm::CStringT& eventKey);
  /// Null when the policy says nothing about that priority.
  const MonitorLogPolicyEntry* GetEntry(int32_t priority) const;

  const Welm::CStringT& GetVersion() const { return m_version; }

  int32_t m_writeInterval = 60;
  int32_t m_uploadInterval = 30;  // no priority uploads more often

 private:
  Welm::CStringT m_version;  // empty when the server gave none
  std::map<int32_t, MonitorLogPolicyEntry> m_entries;
};

/// Whether so many seconds have passed. A clock that was set back doesn't hold anything up.
bool HasPassed(Welm::Time since, int32_t seconds, Welm::Time now);

/// What the decision about an upload depends on besides the policy.
struct UploadState {
  std::map<int32_t, int32_t> waiting;  // items by priority
  bool mayCountDecide = false;         // too many items don't wait for their time
  Welm::Time lastUpload;
  Welm::Time lastFailure;  // null after an upload that hasn't failed
};
bool IsUploadDue(const MonitorLogPolicy& policy, const UploadState& state, Welm::Time now);

}  // namespace NV_webservice
