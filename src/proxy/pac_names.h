// Names and addresses, as PAC scripts ask for them.
#pragma once

#include <map>

#include "network/dns_channel.h"
#include "platform/time.h"

namespace QuroProxy {

class PacNames {
 public:
  /// The first IPv4 address of the host; null when it has none, or when nobody says so in time. An
  /// answer, and also that there was none, is kept for a minute.
  const char* Resolve(const Welm::CStringT& host, const Deadline& deadline);

  /// The address from which this machine talks to others; "127.0.0.1" when it doesn't.
  const char* GetOwnAddress();

 private:
  struct Answer {
    Welm::CStringT address;  // empty: none
    Welm::Time time;
  };
  std::map<Welm::CStringT, Answer> m_answers;
  Welm::CStringT m_ownAddress;
};

}  // namespace QuroProxy
