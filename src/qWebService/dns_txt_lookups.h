// Looks up the TXT records of domains. The answers come with one of the next idle ticks.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "core/hub_service.h"
#include "network/dns_channel.h"

struct DnsTxtLookupResult {
  Welm::CStringT requestId;
  Welm::CStringT domain;
  std::vector<std::string> records;  // in the order of the answer
  Welm::CStringT error;              // empty when all went well
};

class DnsTxtLookups : public HubService {
 public:
  /// Every lookup is answered once, a failed one with its error.
  using Deliver = std::function<void(const DnsTxtLookupResult&)>;
  explicit DnsTxtLookups(Deliver deliver) : m_deliver(std::move(deliver)) {}

  void LookUp(const Welm::CStringT& requestId, const Welm::CStringT& domain);

  void OnIdle(Welm::Time now) override;
  /// Nobody hears of what is still under way.
  void BeforeTerm() override;

 private:
  struct Lookup;
  static void OnDnsTxtLookupDone(void* lookup, int status, int timeouts, unsigned char* answer,
                                 int length);

  const Deliver m_deliver;
  int m_open = 0;
  std::vector<DnsTxtLookupResult> m_results;
  /// It goes first, since it answers what is still open.
  std::unique_ptr<DnsChannel> m_channel;
};
