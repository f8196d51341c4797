#include "httprequest/spare_handles.h"

namespace NV_webservice::httprequest {

CurlHandle SpareHandles::Take() {
  const std::lock_guard lock(m_mutex);
  if (m_handles.empty()) return nullptr;
  CurlHandle handle = std::move(m_handles.back());
  m_handles.pop_back();
  return handle;
}

void SpareHandles::Keep(CurlHandle handle) {
  constexpr size_t kMost = 256;  // some kilobytes each
  curl_easy_reset(handle.get());
  const std::lock_guard lock(m_mutex);
  if (m_handles.size() < kMost) m_handles.push_back(std::move(handle));
}

}  // namespace NV_webservice::httprequest
