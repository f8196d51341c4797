#include "areas/chat/chat_api.h"

#include "httprequest/url_parts.h"
#include "qNet/url_request_client.h"

ChatServices::ChatServices(HubCore& core)
    : m_core(core), m_mqtt(core), m_messages(core), m_contacts(core), m_gifs(core) {
  core.services.insert(core.services.end(), {&m_mqtt, &m_messages, &m_gifs});
}

void ChatServices::SetWebSocketServiceSink(IWebSocketSink* sink) {
  m_core.hostClient->InitWebSocketService(sink);
}

IWebSocketService* ChatServices::GetWebSocketService() {
  return m_core.hostClient->GetWebSocketService();
}

void ChatServices::CloseAllWebSockets() {
  m_core.hostClient->CloseAllWebSocketChannels();
}

Welm::CStringT ChatServices::GetGiphyHost() {
  Welm::CStringT scheme, host, path, query;
  NV_webservice::httprequest::SplitURL(m_core.user.urls.giphy_server_domain, scheme, host, path,
                                       query);
  return host;
}
