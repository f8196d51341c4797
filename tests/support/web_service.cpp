#include "tests/support/web_service.h"

WebService::WebService(const ServerIdentity& identity)
    : m_server(identity, [this](Stream& stream) { Serve(stream); }) {}

std::string WebService::Url(std::string_view path) const {
  return "https://127.0.0.1:" + std::to_string(Port()).append(path);
}

void WebService::On(const std::string& path, Answer answer) {
  const std::lock_guard lock(m_mutex);
  m_script[path] = std::move(answer);
}

void WebService::On(const std::string& path, ScriptedReply reply) {
  On(path, [reply = std::move(reply)](const ReceivedRequest&) { return reply; });
}

void WebService::InTurn(const std::string& path, std::vector<ScriptedReply> replies) {
  auto next = std::make_shared<std::atomic<size_t>>(0);
  On(path, [replies = std::move(replies), next](const ReceivedRequest&) {
    return replies[std::min(next->fetch_add(1), replies.size() - 1)];
  });
}

std::vector<ReceivedRequest> WebService::Requests(const std::string& path) const {
  const std::lock_guard lock(m_mutex);
  std::vector<ReceivedRequest> found;
  for (const auto& request : m_requests) {
    if (path.empty() || request.Path() == path) found.push_back(request);
  }
  return found;
}

WebService::Answer WebService::Find(const std::string& path) const {
  const std::lock_guard lock(m_mutex);
  for (const auto& key : {path, std::string()}) {
    if (const auto found = m_script.find(key); found != m_script.end()) return found->second;
  }
  return [](const ReceivedRequest&) { return ScriptedReply{.status = 404}; };
}

void WebService::Serve(Stream& stream) {
  RequestReader reader(stream);
  for (ReceivedRequest request; reader.Next(request);) {
    // Tests that see the request may change the script for the next one.
    const Answer answer = Find(request.Path());
    if (m_keep) {
      const std::lock_guard lock(m_mutex);
      m_requests.push_back(request);
    }
    if (!Send(stream, request, answer(request))) return;
  }
}
