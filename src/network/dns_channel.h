// Questions to DNS servers, driven by whoever asks. The servers are the system's, unless the
// deployment names others: {"network": {"dns_servers": ["10.0.0.1:53"]}}
#pragma once

#define CARES_NO_DEPRECATED  // older versions have nothing else
#include <ares.h>
#include <poll.h>

#include <chrono>
#include <stop_token>
#include <vector>

#include "platform/text.h"

class DnsChannel {
 public:
  struct Patience {
    int firstWaitMs;  // for an answer; each round waits twice as long as the one before
    int rounds;
  };
  explicit DnsChannel(Patience patience);
  /// Questions that are still open are answered with ARES_EDESTRUCTION.
  ~DnsChannel();
  DnsChannel(const DnsChannel&) = delete;

  /// Null when there is none, and `Error` says why.
  ares_channel Get() const { return m_channel; }
  const Welm::CStringT& Error() const { return m_error; }

  /// Takes answers, and gives up what has waited long enough. Returns at the latest after
  /// `longestMs`, and before as soon as anything has happened.
  void Process(int longestMs);

 private:
  bool Check(const char* step, int code);

  std::vector<pollfd> m_sockets;  // of the channel
  ares_channel m_channel = nullptr;
  Welm::CStringT m_error;
};

/// Until when somebody waits.
struct Deadline {
  std::chrono::steady_clock::time_point time;
  std::stop_token stop;

  std::chrono::milliseconds Left() const;  // 0 when it is over
};

/// Waits for the addresses of a host, as text. `family` is AF_INET, AF_INET6 or AF_UNSPEC. None
/// when there are none, or when nobody says so in time.
std::vector<Welm::CStringT> LookUpAddresses(const Welm::CStringT& host, int family,
                                            const Deadline& deadline);
