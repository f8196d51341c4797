// The clients for other providers, as the hub gives them to the host.
#pragma once

#include "areas/calendar_mail/providers/exchange/client.h"
#include "areas/calendar_mail/providers/google/client.h"
#include "areas/calendar_mail/providers/graph/client.h"
#include "areas/calendar_mail/providers/notification_service.h"
#include "calendar_mail/providers/provider_clients.h"

class ProviderClients : public virtual INVProviderClients {
 public:
  explicit ProviderClients(HubCore& core)
      : m_google(core), m_exchange(core), m_graph(core), m_notificationService(core) {
    core.services.insert(core.services.end(),
                         {&m_google, &m_exchange, &m_graph, &m_notificationService});
  }

  IQuroGoogleWebAPI* SetGoogleSink(IQuroGoogleWebAPISink* sink) override {
    return SetSink(m_google, sink);
  }
  IQuroGoogleWebAPI* SetGoogleSink2(IQuroThirdPartyContactsSink* sink) override {
    return SetContactsSink(m_google, sink);
  }
  IQuroGoogleWebAPI* GetGoogleWebAPI() override { return IfUsed(m_google); }

  IQuroExchangeWebService* SetExchangeSink(IQuroExchangeWebServiceSink* sink) override {
    return SetSink(m_exchange, sink);
  }
  IQuroExchangeWebService* SetExchangeSink2(IQuroThirdPartyContactsSink* sink) override {
    return SetContactsSink(m_exchange, sink);
  }
  IQuroExchangeWebService* GetExchangeWebService() override { return IfUsed(m_exchange); }

  IQuroGraphWebService* SetGraphSink(IQuroGraphCalendarSink* sink) override {
    return SetSink(m_graph, sink);
  }
  IQuroGraphWebService* SetGraphSink2(IQuroGraphContactsSink* sink) override {
    return SetContactsSink(m_graph, sink);
  }
  void SetGraphSink3(IQuroGraphUnauthorizedListener* listener) override {
    m_graph.SetUnauthorizedListener(listener);
  }
  IQuroGraphWebService* GetGraphWebService() override { return IfUsed(m_graph); }

  void SetNWSSink(IQuroNWSEventsSink* sink) override { m_notificationService.SetSink(sink); }
  IQuroNWSWebService* SetNWSSink2(IQuroThirdPartyContactsSink* sink) override {
    return SetContactsSink(m_notificationService, sink);
  }
  IQuroNWSWebService* GetNWSWebService() override { return IfUsed(m_notificationService); }

 private:
  template <class Client, class Sink>
  static Client* SetSink(Client& client, Sink* sink) {
    client.SetSink(sink);
    return &client;
  }
  template <class Client, class Sink>
  static Client* SetContactsSink(Client& client, Sink* sink) {
    client.SetContactsSink(sink);
    return &client;
  }
  template <class Client>
  static Client* IfUsed(Client& client) {
    return client.HasSink() ? &client : nullptr;
  }

  CQuroGoogleWebAPI m_google;
  CQuroExchangeWebService m_exchange;
  CQuroGraphWebService m_graph;
  CQuroNWSWebService m_notificationService;
};
