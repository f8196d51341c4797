#include "qNet/web_request_agents.h"

#include <utility>

namespace {

class qWebRequestAgent_Impl final : public qWebRequestAgent {
 public:
  qWebRequestAgent_Impl(std::shared_ptr<WebRequestAgents::Link> link, const Welm::CStringT& name)
      : m_link(std::move(link)), m_name(name) {}
  ~qWebRequestAgent_Impl() override { qWebRequestAgent_Impl::CancelRequests(0); }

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

 private:
  const std::shared_ptr<WebRequestAgents::Link> m_link;
  const Welm::CStringT m_name;
};

}  // namespace

std::shared_ptr<qWebRequestAgent> WebRequestAgents::GetWebRequestAgent(const Welm::CStringT& name) {
  auto& agent = m_agents[name];
  if (!agent) agent = std::make_shared<qWebRequestAgent_Impl>(m_link, name);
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
