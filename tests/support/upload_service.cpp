#include "tests/support/upload_service.h"

UploadService::UploadService(WebService& web) {
  web.On("/upload/init", [this](const ReceivedRequest&) { return Begin(); });
  web.On("/upload/parts", [this](const ReceivedRequest& request) {
    onRequest(request);
    return Take(request);
  });
  web.On("/upload/complete", [this](const ReceivedRequest& request) {
    onRequest(request);
    return Conclude(request);
  });
}

std::vector<std::string> UploadService::Files() const {
  const std::lock_guard lock(m_mutex);
  return m_files;
}

std::vector<int> UploadService::Parts() const {
  const std::lock_guard lock(m_mutex);
  return m_parts;
}

void UploadService::Forget() {
  const std::lock_guard lock(m_mutex);
  m_uploads.clear();
}

ScriptedReply UploadService::Begin() {
  const std::lock_guard lock(m_mutex);
  const std::string number = std::to_string(++m_count);
  m_uploads["upload/of/" + number] = {};
  return {.body = R"({"metadata": "{\"of\": \"the server\"}", "uploadid": "upload/of%2F)" + number +
                  R"(", "path": "/store/1"})"};
}

ScriptedReply UploadService::Take(const ReceivedRequest& request) {
  const std::lock_guard lock(m_mutex);
  const auto upload = m_uploads.find(request.Field("uploadid"));
  if (upload == m_uploads.end()) return {.status = 404};
  const std::string number = request.Field("partNumber");
  m_parts.push_back(std::stoi(number));
  upload->second.parts[m_parts.back()] = request.Field("partContent");
  return {.headers = {"x-qm-etag: tag-" + number}};
}

/// The client must name the tags of all parts.
ScriptedReply UploadService::Conclude(const ReceivedRequest& request) {
  const std::lock_guard lock(m_mutex);
  const auto upload = m_uploads.find(request.Field("uploadid"));
  if (upload == m_uploads.end()) return {.status = 404};
  std::string file;
  for (const auto& [number, bytes] : upload->second.parts) {
    const std::string name = std::to_string(number);
    const std::string tag = "\"" + name + "\":\"tag-" + name + "\"";
    if (request.body.find(tag) == std::string::npos) return {.status = 400};
    file += bytes;
  }
  m_files.push_back(std::move(file));
  return {.headers = {"Quro-File-Id: 17"}, .body = "{\"fileId\": \"17\"}"};
}
