#include "core/typed_requests.h"

#include <cassert>

#include "result_codes.h"

namespace {

int32_t ResultOfTransfer(const Reply& reply) {
  if (reply.HasFailed()) return ResultCode::kNoReply;
  return reply.Status() == 200 ? 0 : int32_t(reply.Request().GetErrorCode());
}

}  // namespace

void TypedRequests::Add(std::span<const TypedRow> rows) {
  for (const TypedRow& row : rows) Add(row.id, Range{row.id, &row, nullptr});
}

void TypedRequests::Add(int32_t first, int32_t last, TypedRequestService& service) {
  Add(last, Range{first, nullptr, &service});
}

void TypedRequests::Add(int32_t last, const Range& range) {
  const auto next = m_ranges.lower_bound(range.first);
  assert(next == m_ranges.end() || last < next->second.first);
  m_ranges.emplace_hint(next, last, range);
}

const TypedRequests::Range* TypedRequests::Find(int32_t id) const {
  const auto range = m_ranges.lower_bound(id);
  return range != m_ranges.end() && range->second.first <= id ? &range->second : nullptr;
}

RequestPtr TypedRequests::Build(BaseRequest& typed) {
  const Range* const range = Find(typed.m_typedRequestId);
  if (!range) return nullptr;
  RequestPtr request =
      range->row ? range->row->build(m_core, typed) : range->service->BuildRequest(typed);
  if (!request) return nullptr;
  request->SetTypedRequestId(typed.m_typedRequestId);
  if (typed.m_flags & BaseRequest::kRequestParked) request->m_requestIdOverride = typed.m_requestId;
  return request;
}

void TypedRequests::Read(BaseRequest& typed, Reply& reply) {
  typed.m_result = ResultOfTransfer(reply);
  if (const Range* const range = Find(typed.m_typedRequestId)) {
    range->row ? range->row->read(m_core, typed, reply) : range->service->ReadReply(typed, reply);
  }
}

void TypedRequests::BeforeTerm() {
  for (const auto& [last, range] : m_ranges) {
    if (range.service) range.service->BeforeTerm();
  }
}
