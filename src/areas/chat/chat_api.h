// The services of the chat as the hub hands them out.
#pragma once

#include "areas/chat/chat_service.h"
#include "areas/chat/contacts/service.h"
#include "areas/chat/gifs.h"
#include "areas/chat/mqtt/service.h"
#include "chat/chat_services.h"

class ChatServices : public virtual IChatServices {
 public:
  explicit ChatServices(HubCore& core);

  void SetXmppMicroServiceSink(IXmppMicroServiceSink* sink) override { m_messages.SetSink(sink); }
  IXmppMicroServiceSink* GetXmppMicroServiceSink() override { return m_messages.GetSink(); }
  IXmppMicroService* GetXmppMicroService() override { return &m_messages; }
  Welm::CStringT GetXmppMicroServiceText(int32_t ofAccount) override {
    return m_messages.Server(ofAccount);
  }

  void SetMQTTSink(IMQTTServiceSink* sink, const Welm::CStringT& clientType,
                   const Welm::CStringT& userAgent) override {
    m_mqtt.SetSink(sink, clientType, userAgent);
  }
  IMQTTService* GetMQTTService() override { return &m_mqtt; }

  void SetWebSocketServiceSink(IWebSocketSink* sink) override;
  IWebSocketService* GetWebSocketService() override;
  void CloseAllWebSockets() override;

  Welm::CStringT GetGiphyHost() override;

 private:
  HubCore& m_core;
  CMQTTService m_mqtt;
  CXmppMicroService m_messages;
  ContactService m_contacts;
  Gifs m_gifs;
};
