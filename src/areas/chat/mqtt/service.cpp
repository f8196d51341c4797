#include "areas/chat/mqtt/service.h"

#include "core/constants.h"
#include "crypto/core/gzip.h"
#include "platform/perf.h"
#include "qNet/url_request_client.h"

using NV_webservice::CWebSocketChannel;

namespace {

bool IsEncrypted(const Welm::CStringT& url) {
  return strncasecmp(url.c_str(), "wss:", 4) == 0;
}

}  // namespace

void CMQTTService::SetSink(IMQTTServiceSink* sink, const Text& clientType, const Text& userAgent) {
  m_sink = sink;
  if (!sink) BeforeTerm();
  m_connect.clientType = clientType;
  m_connect.userAgent = userAgent;
}

bool CMQTTService::Connect(const Text& url, const Text& clientId,
                           const Welm::CSensitiveStringT& token) {
  if (!m_sink || !m_core.client || m_channel || url.empty() || clientId.empty()) return false;
  auto channel = std::make_unique<CWebSocketChannel>(
      CWebSocketChannel::Client{m_core.client, m_core.hostClient},
      static_cast<IWebSocketSink&>(*this), url);
  if (!channel->TryConnect({g_MqttWebSocketProtocolHeader})) return false;
  m_channel = std::move(channel);
  m_connect.clientId = clientId;
  m_connect.token = IsEncrypted(url) ? token : Welm::CSensitiveStringT();
  m_ids = {};
  m_packets = {};
  return true;
}

// What leaves.

bool CMQTTService::Send(const std::string& packet) {
  return m_channel && !packet.empty() && m_channel->SendIfOpen(NV_webservice::kBinaryFrame, packet);
}

int32_t CMQTTService::Publish(const Text& topic, const Text& sourceId, int32_t kind,
                              std::string_view data) {
  constexpr size_t kLong = 1024;
  if (!m_channel) return kMqttNotSent;
  if (kind == mqtt::kWithSource && data.size() > kLong) {
    std::string packed;
    if (crypto::Gzip(data, packed)) return Publish(topic, sourceId, mqtt::kCompressed, packed);
  }
  return Send(mqtt::WritePublish(topic, sourceId, kind, data)) ? 0 : kMqttNotSent;
}

int32_t CMQTTService::Subscribe(const std::vector<Text>& topics) {
  const uint16_t id = m_ids.Next();
  return Send(mqtt::WriteSubscribe(id, topics)) ? int32_t(id) : int32_t(kMqttNotSent);
}

int32_t CMQTTService::Unsubscribe(const std::vector<Text>& topics) {
  const uint16_t id = m_ids.Next();
  return Send(mqtt::WriteUnsubscribe(id, topics)) ? int32_t(id) : int32_t(kMqttNotSent);
}

// What arrives.

void CMQTTService::OnConnect(const Text&, int32_t result) {
  m_lastReceive = Welm::Time::Uptime();
  if (result != 0 || !Send(mqtt::WriteConnect(m_connect))) m_sink->OnConnAck(kMqttNoConnection);
}

void CMQTTService::OnData(const Text&, std::string_view data, int32_t) {
  m_packets.Add(data);
  while (m_channel->GetState() != CWebSocketChannel::kFinished) {  // the sink may leave at any time
    const auto packet = m_packets.Next();
    if (!packet) break;
    m_lastReceive = Welm::Time::Uptime();  // half a packet is no sign that more will come
    OnPacket(*packet);
  }
  if (m_packets.IsBroken()) End(kSilent);
}

void CMQTTService::OnPacket(const mqtt::Packet& packet) {
  switch (packet.type) {
    case mqtt::kConnAck:
      return m_sink->OnConnAck(packet.result);
    case mqtt::kPublish:
      return OnPublish(packet);
    case mqtt::kPubAck:
      return m_sink->OnPubAck(packet.result, packet.packetId);
    case mqtt::kSubAck:
      return m_sink->OnSubAck(packet.result, packet.packetId);
    case mqtt::kUnsubAck:
      return m_sink->OnUnsubAck(packet.result, packet.packetId);
    case mqtt::kDisconnect:
      m_lastDisconnectReason = packet.result;
  }
}

void CMQTTService::OnPublish(const mqtt::Packet& packet) {
  std::string data;
  if (packet.kind != mqtt::kCompressed) {
    data = packet.data;  // more may arrive while the host looks at it
  } else if (!crypto::Gunzip(packet.data, data)) {
    return;
  }
  m_sink->OnMessage(packet.sourceId, packet.kind != mqtt::kPlain, data, packet.topic);
}

void CMQTTService::OnClose(const Text&, int32_t) {
  m_sink->OnDisconnected(std::exchange(m_lastDisconnectReason, 0));
}

// The hub's days.

/// Perhaps from within a call of the channel.
void CMQTTService::BeforeTerm() {
  if (m_channel) m_channel->Leave();
}

void CMQTTService::OnIdle(Welm::Time) {
  if (!m_channel) return;
  const CWelmPerfTelemetryStacks scope("webservice", "m_MQTTService.HeartBeat");
  if (m_channel->IsOver()) return m_channel.reset();
  m_channel->OnHeartBeat();
  if (m_channel->GetState() == CWebSocketChannel::kOpen) KeepAlive();
}

/// What is pushed over this connection is meant for the user.
void CMQTTService::SignedOut() {
  if (m_channel) End(kUserHasLeft);
}

/// The sink hears of it.
void CMQTTService::End(Reason reason) {
  m_core.hostClient->CancelRequest(m_channel->Id(), reason);
}

void CMQTTService::KeepAlive() {
  const int64_t interval = m_connect.keepAlive;
  const Welm::TimeDelta now = Welm::Time::Uptime();
  if ((now - m_lastReceive).InSeconds() > interval + interval / 2) {
    End(kSilent);
  } else if ((now - m_lastPing).InSeconds() >= interval) {
    Send(mqtt::WritePing());
    m_lastPing = now;
  }
}
