// A PAC script: JavaScript that says through which proxies a URL is reached. It comes from the
// network, so it gets 2 seconds, 16 MiB and nothing but the question.
#pragma once

#include <chrono>
#include <memory>
#include <mutex>
#include <vector>

#include "proxy/pac_engine.h"
#include "proxy/proxy_server.h"

namespace QuroProxy {

/// How long a script may take to come, and for each answer.
std::chrono::seconds PacPatience();
/// On a busy machine the usual time may be over before the script has run at all.
void SetPacPatienceForTesting(std::chrono::seconds patience);

class PacScript {
 public:
  /// Null when the text is no script that answers questions. Wherever it is, it ends with `stop`,
  /// or when one answer has taken the longest time.
  static std::unique_ptr<PacScript> Load(
      const std::string& source, std::stop_token stop,
      std::chrono::steady_clock::duration longest = PacPatience());

  /// On any thread, one after the other. False: there was no answer, and `proxies` is unchanged. A
  /// script that ran out of time once isn't asked again.
  bool FindProxies(const Welm::CStringT& url, const Welm::CStringT& host,
                   std::vector<ProxyServerSpec>& proxies);

 private:
  PacScript(std::stop_token stop, std::chrono::steady_clock::duration longest)
      : m_engine(std::move(stop), longest) {}

  std::mutex m_mutex;
  PacEngine m_engine;
};

/// "PROXY p:8080; DIRECT". What can't be read is left out, and so are logins.
std::vector<ProxyServerSpec> ReadPacAnswer(const Welm::CStringT& answer);

}  // namespace QuroProxy
