// A typed request that waits, though its owner has deleted it. Services that look into records of
// others stumble over it.
#pragma once

#include <algorithm>
#include <cstddef>
#include <new>

#include "qNet/open_requests.h"

class DeletedRecord {
 public:
  explicit DeletedRecord(qNet::OpenRequests& open) : m_open(open) {
    auto* const record = new (m_memory) BaseRequest(110);
    m_open.Hold(*record, {this});
    record->~BaseRequest();
    std::ranges::fill(m_memory, std::byte());
  }
  ~DeletedRecord() {
    auto* const record = new (m_memory) BaseRequest(110);
    m_open.TakeBack(*m_open.Find(*record));
    record->~BaseRequest();
  }
  DeletedRecord(const DeletedRecord&) = delete;

 private:
  qNet::OpenRequests& m_open;
  alignas(BaseRequest) std::byte m_memory[sizeof(BaseRequest)];
};
