#include "qNet/channel/service.h"

#include <utility>

namespace NV_webservice {

void CWebSocketService::SetSink(IWebSocketSink* sink) {
  m_sink = sink;
  if (sink) return;
  for (const auto& [id, channel] : m_channels) channel->DropSink();
}

bool CWebSocketService::Open(const Text& url, Text& channelId, bool isQuiet) {
  if (!m_sink) return false;
  auto channel = std::make_unique<CWebSocketChannel>(m_client, *m_sink, url, isQuiet);
  if (!channel->TryConnect()) return false;
  channelId = channel->Id();
  m_channels[channelId] = std::move(channel);
  return true;
}

CWebSocketChannel* CWebSocketService::Find(const Text& channelId) {
  const auto channel = m_channels.find(channelId);
  return channel == m_channels.end() ? nullptr : channel->second.get();
}

void CWebSocketService::Close(const Text& channelId, int32_t code) {
  if (CWebSocketChannel* const channel = Find(channelId)) channel->Close(code);
}

bool CWebSocketService::SendText(const Text& channelId, std::string_view text) {
  return !text.empty() && Send(kTextFrame, channelId, text);
}

bool CWebSocketService::Send(int32_t opcode, const Text& channelId, std::string_view data) {
  CWebSocketChannel* const channel = Find(channelId);
  return channel && channel->SendIfOpen(opcode, data);
}

void CWebSocketService::SetKeepAliveInterval(const Text& channelId, int64_t seconds) {
  if (CWebSocketChannel* const channel = Find(channelId)) channel->SetKeepAlive(seconds);
}

void CWebSocketService::CloseAllChannels() {
  for (auto& [id, channel] : std::exchange(m_channels, {})) {
    channel->Leave();
    m_left.push_back(std::move(channel));
  }
}

/// Sinks may open and close channels meanwhile.
void CWebSocketService::HeartBeat() {
  std::erase_if(m_left, [](const ChannelPtr& channel) { return channel->IsOver(); });
  std::vector<Text> ids;
  for (const auto& [id, channel] : m_channels) ids.push_back(id);
  for (const Text& id : ids) {
    CWebSocketChannel* const channel = Find(id);
    if (!channel) continue;
    if (channel->IsOver()) {
      m_channels.erase(id);
    } else {
      channel->OnHeartBeat();
    }
  }
}

}  // namespace NV_webservice
