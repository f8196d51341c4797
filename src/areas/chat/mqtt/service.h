// The client of the server that pushes messages: MQTT on a WebSocket channel of its own.
#pragma once

#include <memory>

#include "areas/chat/mqtt/packets.h"
#include "chat/mqtt_api.h"
#include "core/hub_core.h"
#include "qNet/channel/channel.h"

class CMQTTService : public IMQTTService, public HubService, IWebSocketSink {
 public:
  using Text = Welm::CStringT;

  explicit CMQTTService(HubCore& core) : m_core(core) {}

  void SetSink(IMQTTServiceSink* sink, const Text& clientType, const Text& userAgent);

  // IMQTTService
  bool Connect(const Text& url, const Text& clientId,
               const Welm::CSensitiveStringT& token) override;
  bool Disconnect() override { return Send(mqtt::WriteDisconnect()); }
  int32_t Publish(const Text& topic, const Text& sourceId, int32_t kind,
                  std::string_view data) override;
  int32_t Subscribe(const std::vector<Text>& topics) override;
  int32_t Unsubscribe(const std::vector<Text>& topics) override;

  // HubService
  void OnIdle(Welm::Time now) override;
  void BeforeTerm() override;
  void SignedOut() override;

 private:
  enum Reason : int32_t { kSilent = 1, kUserHasLeft = 2 };

  // IWebSocketSink
  void OnConnect(const Text& channelId, int32_t result) override;
  void OnData(const Text& channelId, std::string_view data, int32_t type) override;
  void OnClose(const Text& channelId, int32_t code) override;

  void OnPacket(const mqtt::Packet& packet);
  void OnPublish(const mqtt::Packet& packet);
  bool Send(const std::string& packet);
  void KeepAlive();
  void End(Reason reason);

  HubCore& m_core;
  IMQTTServiceSink* m_sink = nullptr;
  mqtt::ConnectData m_connect{.keepAlive = 60};
  std::unique_ptr<NV_webservice::CWebSocketChannel> m_channel;

  // Of the present connection.
  mqtt::PacketIds m_ids;
  mqtt::PacketReader m_packets;
  Welm::TimeDelta m_lastPing, m_lastReceive;
  int32_t m_lastDisconnectReason = 0;
};
