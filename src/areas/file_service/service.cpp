#include "areas/file_service/service.h"

#include <algorithm>

#include "commuter/context.h"
#include "crypto/core/hashes.h"
#include "httprequest/growing_file.h"
#include "platform/files.h"
#include "qNet/url_request_client.h"

bool CQuroFileService::Send(RequestPtr request, Text& requestId, const Text& server) {
  auto* const client = m_at.hub.client;
  if (!request || !client) return false;
  auto* const progress = static_cast<ProgressLink*>(request->GetProgressSink());
  request->SetUserData(Asked{this, progress ? progress->shared_from_this() : nullptr, server});
  requestId = request->GetRequestID();
  return client->SubmitRequest(std::move(request));
}

void CQuroFileService::Measure(const Welm::PerfEvent& event, int64_t value, const Text& requestId) {
  Welm::PerfTags tags;
  if (value) tags["3"] = std::to_string(value);
  CWelmPerfTelemetry::AddPerfTelemetryStartWithID(event, tags, requestId);
}

void CQuroFileService::RemoveSink(IQuroFileServiceSink* sink) {
  if (!sink) return;
  m_sinks.RemoveOnce(sink);
  for (const auto& [id, buffer] : m_buffers) {
    if (buffer->target == sink) buffer->target = nullptr;
  }
}

void CQuroFileService::RemoveProgressSink(IQPAdvDownloadingProgress* sink) {
  const auto link = m_at.progress.find(sink);
  if (link != m_at.progress.end()) link->second->target = nullptr;
}

bool CQuroFileService::CancelRequest(const Text& requestId, int32_t code) {
  if (requestId.empty()) return false;
  const Text id = requestId;  // it may belong to what goes now
  if (m_at.hub.hostClient) m_at.hub.hostClient->CancelRequest(id, code);
  m_buffers.erase(id);
  m_deletes.erase(id);
  return true;
}

void CQuroFileService::GetFileDigest(const Text& path, Text& digest) {
  std::string bytes;
  if (crypto::Sha256File(path, bytes)) digest = crypto::ToHex(bytes);
}

void CQuroFileService::DeleteResumeFiles(const Text& path) {
  if (path.empty()) return;
  const Text data = NV_webservice::httprequest::WithRoomForEndings(path) + ".qmdownload";
  commuter::RemoveDownloadState(commuter::make_hidden_state_path(path, commuter::kFragmentsSuffix));
  if (Welm::welm_safe_path(data)) Welm::Files().Remove(data);
}
