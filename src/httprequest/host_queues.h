// Holds requests back while their host is busy with as many as it gets at a time. libcurl has such
// a limit too, but sets up every request that waits again and again, whenever another one ends.
#pragma once

#include <deque>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace NV_webservice::httprequest {

class CHttpRequest;

class HostQueues {
 public:
  /// False: the request waits here until `Leave` gives it back.
  bool Enter(CHttpRequest* request);

  /// The request's transfer has ended, or holds up no others any more. Returns those that may start
  /// now. A host that answers many requests on one connection gets them all at once; an end without
  /// an answer doesn't tell.
  std::vector<CHttpRequest*> Leave(CHttpRequest* request, std::optional<bool> sharesConnections);

  template <class Wanted>
  std::vector<CHttpRequest*> Take(const Wanted& wanted) {
    std::vector<CHttpRequest*> taken;
    for (auto& [name, host] : m_hosts) {
      std::erase_if(host.waiting, [&](CHttpRequest* request) {
        if (!wanted(request)) return false;
        taken.push_back(request);
        return true;
      });
    }
    return taken;
  }

 private:
  struct Host {
    size_t limit;
    size_t running = 0;
    std::deque<CHttpRequest*> waiting;
  };
  std::map<std::string, Host, std::less<>> m_hosts;  // by scheme, name and port
};

}  // namespace NV_webservice::httprequest
