#include "httprequest/memory_body.h"

#include "crypto/core/gzip.h"
#include "platform/log.h"

namespace NV_webservice::httprequest {
namespace {

constexpr uint64_t kStep = 4096;
constexpr uint64_t kCap = 1'048'576;
constexpr size_t kSlowToUnpack = 65'536;
constexpr size_t kMostOfAll = 268'435'456;  // when there is no cap

}  // namespace

bool MemoryBody::Restart(int32_t /*status*/) {
  m_bytes.clear();
  m_capacity = 0;
  return true;
}

/// The cap is asked only when the room ends, and the room then doubles at least. So replies
/// somewhat above the cap still pass, and servers rely on it.
bool MemoryBody::MayGrowTo(uint64_t total) {
  if (total <= m_capacity) return true;
  const bool first = m_capacity == 0;
  if (m_noSizeLimit ? total > kMostOfAll : !first && total > kCap) {
    Welm::Log(Welm::LogLevel::Info,
              "CNVCUrlRequest::CNVResponse::CheckSize, response size is too huge, size = ", total);
    return false;
  }
  m_capacity += total <= kStep ? kStep : total / kStep * kStep + kStep;
  return true;
}

bool MemoryBody::Write(const char* bytes, size_t length) {
  if (!MayGrowTo(m_bytes.size() + length)) return false;
  m_bytes.append(bytes, length);
  return true;
}

bool MemoryBody::IsSlowToFinish(const BodyEnd& end) const {
  return m_gzip && end.contentEncoding == "gzip" && m_bytes.size() > kSlowToUnpack;
}

void MemoryBody::Finish(const BodyEnd& end, HttpReply& reply) {
  if (reply.status == kBrokenOff) m_bytes.clear();  // half a reply could pass for a whole one
  reply.body = std::move(m_bytes);
  if (!m_gzip || end.contentEncoding != "gzip") return;
  const size_t most = m_noSizeLimit ? kMostOfAll : crypto::kMostUnpacked;
  std::string plain;
  const bool isWhole = crypto::Gunzip(reply.body, plain, most);
  if (plain.size() > most) return DropBody(reply);
  if (isWhole) reply.body = std::move(plain);
}

}  // namespace NV_webservice::httprequest
