// One-line notes about what happened on the network, for reports. Any thread may add some; the last
// thousand are kept.
#pragma once

#include <mutex>
#include <utility>
#include <vector>

#include "platform/text.h"
#include "platform/time.h"

class EventLog {
 public:
  struct Record {
    int32_t type;
    Welm::Time time;
    Welm::CStringT text;
  };

  void Add(int32_t type, const Welm::CStringT& text) {
    constexpr size_t kMost = 1000;
    std::lock_guard lock(m_mutex);
    if (m_records.size() == kMost) m_records.erase(m_records.begin());
    m_records.push_back({type, Welm::Time::Now(), text});
  }
  /// From now on they are the caller's.
  std::vector<Record> TakeAll() {
    std::lock_guard lock(m_mutex);
    return std::exchange(m_records, {});
  }
  std::vector<Record> GetAll() const {
    std::lock_guard lock(m_mutex);
    return m_records;
  }

 private:
  mutable std::mutex m_mutex;
  std::vector<Record> m_records;
};
