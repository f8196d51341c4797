#pragma once

#include <functional>
#include <map>

#include "qNet/url_request_client.h"
#include "web_request_agent.h"

class INVBizServices;

class WebRequestAgents : public virtual qWebRequestAgentFactory {
 public:
  WebRequestAgents();
  ~WebRequestAgents() override;

  std::shared_ptr<qWebRequestAgent> GetWebRequestAgent(const Welm::CStringT& name) override;
  int32_t ReleaseWebRequestAgent(const Welm::CStringT& name) override;

  void Connect(qNet::IUrlRequestClient* client) { m_link->client = client; }
  /// The host may keep its agents; they have nobody to talk to any more.
  void Disconnect();
  /// The user has signed out.
  void CancelCallsOfUser();

  /// Makes the services of one agent.
  using ServiceMaker =
      std::function<std::shared_ptr<INVBizServices>(std::weak_ptr<qWebRequestAgent>)>;
  void SetServices(ServiceMaker maker) { m_link->makeServices = std::move(maker); }

  struct Link {
    qNet::IUrlRequestClient* client = nullptr;
    ServiceMaker makeServices;
  };

 private:
  class Agent;

  const std::shared_ptr<Link> m_link = std::make_shared<Link>();
  std::map<Welm::CStringT, std::shared_ptr<Agent>> m_agents;
};
