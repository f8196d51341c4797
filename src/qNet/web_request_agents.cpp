#include "qNet/web_request_agents.h"

#include <utility>

#include "biz/web_services.h"

class WebRequestAgents::Agent final : public qWebRequestAgent,
                                      public std::enable_shared_from_this<Agent> {
 public:
  Agent(std::shared_ptr<Link> link, const Welm::CStringT& name)
      : m_link(std::move(link)), m_name(name) {}
  ~Agent() override { Agent::CancelRequests(0); }

  int32_t SendRequest(std::shared_ptr<NV_webservice::CallbackableEntity> entity) override {
    if (!m_link->client || !entity) return 0;
    entity->m_tag = m_name;
    return m_link->client->SendRequestEntity(std::move(entity));
  }
  int32_t CancelRequests(int32_t reason) override {
    return m_link->client ? m_link->client->CancelRequestsByTag(m_name, reason) : 1;
  }
  void CancelRequest(const Welm::CStringT& requestId, int32_t reason) override {
    if (m_link->client) m_link->client->CancelRequest(requestId, reason);
  }
  void SetOption(int32_t option) override { m_endsWithUser = option != 0; }
  IqWebServicePT& GetPTService() override { return Services().GetBizServicePT(); }
  IqWebServiceMeeting& GetMeetingService() override { return Services().GetBizServiceMeeting(); }
  bool EndsWithUser() const { return m_endsWithUser; }

 private:
  INVBizServices& Services() {
    if (!m_services) m_services = m_link->makeServices(weak_from_this());
    return *m_services;
  }

  const std::shared_ptr<Link> m_link;
  const Welm::CStringT m_name;
  std::shared_ptr<INVBizServices> m_services;  // from when they are first asked for
  bool m_endsWithUser = true;
};

WebRequestAgents::WebRequestAgents() = default;
WebRequestAgents::~WebRequestAgents() = default;

std::shared_ptr<qWebRequestAgent> WebRequestAgents::GetWebRequestAgent(const Welm::CStringT& name) {
  auto& agent = m_agents[name];
  if (!agent) agent = std::make_shared<Agent>(m_link, name);
  return agent;
}

int32_t WebRequestAgents::ReleaseWebRequestAgent(const Welm::CStringT& name) {
  // By its node, so that the agent ends when the map is in order again.
  return !m_agents.extract(name).empty();
}

void WebRequestAgents::Disconnect() {
  m_link->client = nullptr;
  std::exchange(m_agents, {});
}

void WebRequestAgents::CancelCallsOfUser() {
  for (const auto& [name, agent] : m_agents) {
    if (agent->EndsWithUser()) agent->CancelRequests(0);
  }
}
