// Requests that the service of chat messages has refused because of the host's token, or of its
// secret. The host is asked for a new one; they wait for it, and are sent again. A request that is
// refused once more ends.
#pragma once

#include <functional>

#include "chat/chat_requests.h"
#include "core/hub_core.h"

class Renewals {
 public:
  struct Settings {
    int32_t refusal;  // the result of a request that was refused
    int32_t failure;  // and when there is nothing new
    // Words of the log.
    const char *handler, *subject, *begun, *renewed, *failed;
  };
  /// Asks the host. False: it won't get a new one.
  using Start = std::function<bool(const BaseRequest& refused, Welm::CStringT& renewalId)>;

  Renewals(HubCore& core, const Settings& settings, Start start)
      : m_core(core), m_settings(settings), m_start(std::move(start)) {}

  /// After each reply. True: the request waits, and its owner hears nothing yet.
  bool Hold(NV_webservice::XMSBaseRequest& typed, uint32_t result);
  void OnEvent(bool isNew);
  void SendWhatIsDue();
  /// Nothing new will come.
  void EndAll();

 private:
  bool IsJustRenewed() const;
  void SendAll();
  void WriteFailure(BaseRequest& typed) const;

  HubCore& m_core;
  const Settings m_settings;
  const Start m_start;
  Welm::Time m_lastRenewal;  // no time after a failure
  int m_failures = 0;
  bool m_sendsWithNextTick = false;
};
