// Requests that wait for a moment in time.
#pragma once

#include <algorithm>
#include <vector>

namespace NV_webservice::httprequest {

class CHttpRequest;

template <class Moment>
class DelayedRequests {
 public:
  void Add(CHttpRequest* request, Moment due) {
    const auto place = std::ranges::upper_bound(m_waiting, due, {}, &Entry::due);
    m_waiting.insert(place, {due, request});
  }

  /// The requests that are due, the earliest first. They no longer wait.
  std::vector<CHttpRequest*> TakeDue(Moment now) {
    const auto end = std::ranges::upper_bound(m_waiting, now, {}, &Entry::due);
    std::vector<CHttpRequest*> due;
    for (auto entry = m_waiting.begin(); entry != end; ++entry) due.push_back(entry->request);
    m_waiting.erase(m_waiting.begin(), end);
    return due;
  }

  /// The requests for which `wanted` is true, whenever they are due.
  template <class Wanted>
  std::vector<CHttpRequest*> Take(const Wanted& wanted) {
    std::vector<CHttpRequest*> taken;
    std::erase_if(m_waiting, [&](const Entry& entry) {
      if (!wanted(entry.request)) return false;
      taken.push_back(entry.request);
      return true;
    });
    return taken;
  }

  bool IsEmpty() const { return m_waiting.empty(); }
  /// Only when something waits.
  Moment NextDue() const { return m_waiting.front().due; }

 private:
  struct Entry {
    Moment due;
    CHttpRequest* request;
  };
  std::vector<Entry> m_waiting;  // by due time
};

}  // namespace NV_webservice::httprequest
