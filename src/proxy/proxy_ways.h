// The ways to all URLs, as one reading of the settings and its PAC script name them. What a script
// has said is kept for a minute, so that those who can't wait for it find it.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <vector>

#include "platform/time.h"
#include "proxy/pac_script.h"
#include "proxy/proxy_config.h"
#include "proxy/url_target.h"

namespace QuroProxy {

/// In the order of trying; empty: directly.
using ProxyWay = std::vector<ProxyServerSpec>;

class ProxyWays {
 public:
  /// Fetches the script. Like all that waits for one, it can be ended with `stop`.
  ProxyWays(ProxyConfig config, std::stop_token stop);

  const ProxyConfig& Config() const { return m_config; }

  /// Asks the script, which may take two seconds, unless it has answered lately.
  ProxyWay Find(const Welm::CStringT& url) const;

  /// At once. Nothing while a script is being asked; when it has yet to be asked, `findLater` gets
  /// somebody to call `Find`, or says that nobody will.
  std::optional<ProxyWay> FindKnown(const Welm::CStringT& url,
                                    const std::function<bool()>& findLater) const;

 private:
  struct Answer {
    bool isGiven = false;  // otherwise the manual rules count
    ProxyWay way;
    Welm::TimeDelta time;  // the machine's uptime
  };

  /// Whether nothing but the direct way is left, before any script is asked.
  bool IsDirect(const UrlTarget& target) const;
  ProxyWay Choose(const Answer& answer, const UrlTarget& target) const;

  /// Under the lock; null when the script has to be asked.
  const Answer* FreshAnswer(const UrlTarget& target) const;

  const ProxyConfig m_config;
  std::unique_ptr<PacScript> m_script;  // null: there is none to ask

  mutable std::mutex m_mutex;  // guards both below
  mutable std::map<Welm::CStringT, Answer> m_answers;
  mutable std::set<Welm::CStringT> m_beingFound;
};

}  // namespace QuroProxy
