// Client logs are uploaded one after the other.
#pragma once

#include "areas/client/log_uploads.h"
#include "qNet/url_request_client.h"

class ClientLogQueue : public HubService {
 public:
  explicit ClientLogQueue(HubCore& core) : m_core(core) {}

  void OnIdle(Welm::Time) override {
    if (!IsSendingClientLogs(m_core)) m_core.client->SendNextSerialRequest();
  }

 private:
  HubCore& m_core;
};
