// The host's sinks, called in the order in which they were added.
#pragma once

#include <algorithm>
#include <functional>
#include <vector>

template <class Sink>
class SinkList {
 public:
  void Add(Sink* sink) {
    if (sink && !Contains(sink)) m_sinks.push_back(sink);
  }

  /// Also one that is there already: it then hears everything twice.
  void AddAgain(Sink* sink) {
    if (sink) m_sinks.push_back(sink);
  }
  /// Takes back one `AddAgain`.
  void RemoveOnce(Sink* sink) {
    const auto entry = std::find(m_sinks.begin(), m_sinks.end(), sink);
    if (sink && entry != m_sinks.end()) *entry = nullptr;
    DropRemoved();
  }

  /// Also from within a call: the sink is not called any more.
  void Remove(Sink* sink) {
    if (!sink) return;
    std::replace(m_sinks.begin(), m_sinks.end(), sink, static_cast<Sink*>(nullptr));
    DropRemoved();
  }

  void Clear() {
    std::fill(m_sinks.begin(), m_sinks.end(), nullptr);
    DropRemoved();
  }

  bool Contains(const Sink* sink) const {
    return std::find(m_sinks.begin(), m_sinks.end(), sink) != m_sinks.end();
  }
  bool IsEmpty() const { return m_sinks.empty(); }

  /// sinks.Notify(&INVWebServiceSink::OnLogout, id, code)
  template <class Operation, class... Arguments>
  void Notify(Operation operation, const Arguments&... arguments) {
    ForEach([&](Sink& sink) { std::invoke(operation, sink, arguments...); });
  }

  /// Calls those that were there at the beginning and still are when their turn comes.
  template <class Call>
  void ForEach(Call call) {
    ++m_walks;
    for (size_t i = 0, end = m_sinks.size(); i < end; ++i) {
      if (Sink* const sink = m_sinks[i]) call(*sink);
    }
    --m_walks;
    DropRemoved();
  }

 private:
  /// While the list is walked, removed sinks keep their place as null.
  void DropRemoved() {
    if (m_walks == 0) std::erase(m_sinks, nullptr);
  }

  std::vector<Sink*> m_sinks;
  int m_walks = 0;
};
