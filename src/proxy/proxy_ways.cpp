#include "proxy/proxy_ways.h"

#include "platform/host_lists.h"
#include "proxy/pac_download.h"

namespace QuroProxy {
namespace {

constexpr auto kKeptFor = Welm::TimeDelta::FromSeconds(60);
constexpr size_t kMostAnswers = 1000;
constexpr const char* kScriptOfNetwork = "http://wpad/wpad.dat";

/// Empty when no script is asked: manual rules come before a script that the network offers.
Welm::CStringT ScriptUrl(const ProxyConfig& config) {
  if (!config.pac_url.empty()) return config.pac_url;
  const bool isWanted = config.auto_detect && config.rules_type == ProxyConfig::kNoRules;
  return isWanted ? kScriptOfNetwork : "";
}

}  // namespace

ProxyWays::ProxyWays(ProxyConfig config, std::stop_token stop) : m_config(std::move(config)) {
  const Welm::CStringT url = ScriptUrl(m_config);
  std::string source;
  if (!url.empty() && FetchPacScript(url, stop, source)) m_script = PacScript::Load(source, stop);
}

bool ProxyWays::IsDirect(const UrlTarget& target) const {
  return target.host.empty() || ipv4_match_mask_list(target.host, m_config.bypass_rules) ||
         regex_match_pattern_list(target.host, m_config.bypass_rules);
}

const ProxyWays::Answer* ProxyWays::FreshAnswer(const UrlTarget& target) const {
  const auto answer = m_answers.find(target.shown);
  if (answer == m_answers.end()) return nullptr;
  return Welm::Time::Uptime() - answer->second.time < kKeptFor ? &answer->second : nullptr;
}

ProxyWay ProxyWays::Choose(const Answer& answer, const UrlTarget& target) const {
  return answer.isGiven ? answer.way : ChooseByRules(m_config, target.scheme);
}

ProxyWay ProxyWays::Find(const Welm::CStringT& url) const {
  if (!m_script && m_config.rules_type == ProxyConfig::kNoRules) return {};
  const UrlTarget target(url);
  if (IsDirect(target)) return {};
  Answer answer;
  if (m_script) {
    std::unique_lock lock(m_mutex);
    if (const Answer* known = FreshAnswer(target)) return Choose(*known, target);
    m_beingFound.insert(target.shown);
    lock.unlock();
    answer.isGiven = m_script->FindProxies(target.shown, target.shownHost, answer.way);
    answer.time = Welm::Time::Uptime();
    lock.lock();
    if (m_answers.size() >= kMostAnswers) m_answers.clear();
    m_answers[target.shown] = answer;
    m_beingFound.erase(target.shown);
  }
  return Choose(answer, target);
}

std::optional<ProxyWay> ProxyWays::FindKnown(const Welm::CStringT& url,
                                             const std::function<bool()>& findLater) const {
  if (!m_script) return Find(url);
  const UrlTarget target(url);
  if (IsDirect(target)) return ProxyWay();

  std::lock_guard lock(m_mutex);
  if (const Answer* known = FreshAnswer(target)) return Choose(*known, target);
  if (m_beingFound.contains(target.shown)) return std::nullopt;
  if (!findLater()) return Choose({}, target);
  m_beingFound.insert(target.shown);
  return std::nullopt;
}

}  // namespace QuroProxy
