#include "qNet/connection_race.h"

#include <algorithm>

#include "httprequest/url_parts.h"
#include "platform/numbers.h"

namespace qNet {

using NV_webservice::httprequest::ConnectionPolicy;

void qConnectionPKProcesser::Enter(CHttpRequest& request, ProxyMode mode) {
  ConnectionPolicy policy = request.GetConnectionPolicy();
  policy.proxyMode = mode;
  policy.racePart = 1;
  policy.raceSink = this;
  policy.raceId = m_id;
  policy.proxyAuthPolicy = 1;

  const std::lock_guard lock(m_lock);
  policy.raceKey = std::to_string(m_parts.size());
  m_parts.push_back(Running);
  request.SetConnectionPolicy(policy);
  request.SetFreshConnect();  // one that is open already would always win
}

bool qConnectionPKProcesser::OnRaceRequestWon(const Welm::CStringT& part) {
  return MarkPartDone(part, true);  // the tick stops the others, which ask IsLostFor
}

bool qConnectionPKProcesser::MarkPartDone(const Welm::CStringT& part, bool won) {
  size_t place = 0;
  const std::lock_guard lock(m_lock);
  if (m_calledOff || !Welm::ReadNumber(part, place) || place >= m_parts.size()) return false;
  State& state = m_parts[place];
  if (state == Won) return true;
  if (state == Finished && won) return false;  // it has been given up meanwhile

  const bool anotherWon = std::ranges::find(m_parts, Won) != m_parts.end();
  state = won && !anotherWon ? Won : Finished;
  const bool someRun = std::ranges::find(m_parts, Running) != m_parts.end();
  return state == Won || !(anotherWon || someRun);
}

bool qConnectionPKProcesser::IsLostFor(const CHttpRequest& request) const {
  size_t place = 0;
  const std::lock_guard lock(m_lock);
  if (m_calledOff) return true;
  Welm::ReadNumber(request.GetConnectionPolicy().raceKey, place);
  return m_parts[place] != Won && std::ranges::find(m_parts, Won) != m_parts.end();
}

void qConnectionPKProcesser::CallOff() {
  const std::lock_guard lock(m_lock);
  m_calledOff = true;
}

void qConnectionPKProcesser::RewriteRequestHost(CHttpRequest& request, const Welm::CStringT& host) {
  Welm::CStringT scheme, oldHost, path, query;
  const Welm::CStringT& url = request.GetURL();
  if (!NV_webservice::httprequest::SplitURL(url, scheme, oldHost, path, query)) return;
  const char* const prefix = host.Find("https://") >= 0 ? "" : "https://";
  request.SetURL(prefix + host + "/" + path + "?" + query);
}

}  // namespace qNet
