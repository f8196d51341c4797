// The texts that a channel keeps, and which of them are on their way.
//
// A job is a number. It marks the items that it takes along, and when it ends it touches only those
// that still bear its mark. So the list may be emptied, filled or loaded in the meantime.
#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

namespace NV_webservice {

struct KeptItem {
  std::string text;
  int32_t priority = 3;  // 1 to 3
  bool stored = false;   // the channel's file holds it
  unsigned write = 0;    // the job in flight that writes it
  unsigned upload = 0;   // the job in flight that sends it
};

class MonitorLogScheduler {
 public:
  /// Items of equal texts are kept once, unless they are telemetry.
  explicit MonitorLogScheduler(bool isTelemetry = false) : m_isTelemetry(isTelemetry) {}

  /// Nothing more may be added; it is time to Clear.
  bool IsFull() const;
  /// False for a text that is kept already.
  bool Add(std::string text, int32_t priority);
  /// What the file holds comes before everything else, and is urgent.
  void AddStored(std::vector<std::string> texts);
  void Clear();

  /// Marks the oldest items, as many as fit into one upload.
  std::vector<std::string_view> StartUpload(unsigned job);
  void EndUpload(unsigned job, bool sent);

  /// Marks all items, or those that the file lacks.
  std::vector<std::string_view> StartWrite(unsigned job, bool all);
  void EndWrite(unsigned job, bool written);

  /// The file is gone, and what it held goes with it.
  void DropStored();
  /// Somebody else may change the file from now on.
  void ForgetFile();

  /// Items that no upload takes along, by priority.
  std::map<int32_t, int32_t> CountWaiting() const;

 private:
  template <class Condition>
  void Remove(Condition condition);
  /// The kept item that makes another one with this text superfluous, or null.
  KeptItem* FindEqual(const std::string& text);
  void Count(const KeptItem& item);

  const bool m_isTelemetry;
  std::deque<KeptItem> m_items;
  std::unordered_set<size_t> m_hashes;  // of all texts
  size_t m_bytes = 0;                   // of all texts, as a batch counts them
};

}  // namespace NV_webservice
