#include "httprequest/memory_body.h"

#include "crypto/core/gzip.h"
#include "platform/log.h"

namespace NV_webservice::httprequest {
namespace {

constexpr size_t kMost = 2'101'248;  // servers rely on about 2 MB
constexpr size_t kSlowToUnpack = 65'536;
constexpr size_t kMostOfAll = 268'435'456;  // when there is no cap

}  // namespace

bool MemoryBody::Restart(int32_t /*status*/) {
  m_bytes.clear();
  return true;
}

bool MemoryBody::Write(const char* bytes, size_t length) {
  const size_t total = m_bytes.size() + length;
  if (total > (m_noSizeLimit ? kMostOfAll : kMost)) {
    Welm::Log(Welm::LogLevel::Info,
              "CNVCUrlRequest::CNVResponse::CheckSize, response size is too huge, size = ", total);
    return false;
  }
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
