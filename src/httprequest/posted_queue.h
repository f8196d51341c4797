// The one way by which things cross from thread to thread: any thread posts, one takes all.
#pragma once

#include <mutex>
#include <vector>

namespace NV_webservice::httprequest {

template <class T>
class PostedQueue {
 public:
  /// True when the queue was empty, so that the taker may be asleep and must be woken.
  bool Post(T item) {
    std::lock_guard lock(m_lock);
    m_items.push_back(std::move(item));
    return m_items.size() == 1;
  }

  /// In the order of posting. `items` loses what it held; its memory is used again.
  void TakeAll(std::vector<T>& items) {
    items.clear();
    std::lock_guard lock(m_lock);
    m_items.swap(items);
  }

  std::vector<T> TakeAll() {
    std::vector<T> items;
    std::lock_guard lock(m_lock);
    if (m_items.empty()) return items;
    items.reserve(m_items.size());  // so that the taker mostly frees what it has allocated itself
    m_items.swap(items);
    return items;
  }

  size_t Size() const {
    std::lock_guard lock(m_lock);
    return m_items.size();
  }
  bool IsEmpty() const { return Size() == 0; }

 private:
  mutable std::mutex m_lock;
  std::vector<T> m_items;
};

}  // namespace NV_webservice::httprequest
