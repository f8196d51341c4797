// How a service knows its requests: one row for each, found by its id.
//
//   constexpr WorkerRow<Build> kMailRows[] = {{12001, "/messages", BuildListMessages}, …};
//   const WorkerTable<Build> m_workers{{12000, 12998}, kMailRows};
//   if (const auto* row = m_workers.Find(id)) return row->build(*row, request);
#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string_view>

template <class Build>
struct WorkerRow {
  int32_t id;
  std::string_view path;
  Build build;
};

/// What rows a table takes.
struct WorkerRange {
  int32_t first, last;
  bool needsPath = true;
};

template <class Build>
class WorkerTable {
 public:
  /// The rows must outlive the table. Of two with one id the first counts.
  WorkerTable(WorkerRange range, std::span<const WorkerRow<Build>> rows) {
    for (const WorkerRow<Build>& row : rows) {
      const bool isInRange = row.id >= range.first && row.id <= range.last;
      if (isInRange && !(range.needsPath && row.path.empty())) m_rows.emplace(row.id, &row);
    }
  }

  const WorkerRow<Build>* Find(int32_t id) const {
    const auto row = m_rows.find(id);
    return row == m_rows.end() ? nullptr : row->second;
  }

 private:
  std::map<int32_t, const WorkerRow<Build>*> m_rows;
};
