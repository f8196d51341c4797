// Client logs are uploaded one after the other.
#pragma once

#include "core/hub_core.h"
#include "qNet/url_request_client.h"

class ClientLogQueue : public HubService {
 public:
  explicit ClientLogQueue(HubCore& core) : m_core(core) {}

  void OnIdle(Welm::Time) override {
    if (m_core.isClientLogUploading) return;
    m_core.client->SendNextSerialRequest({}, [this](auto&) { m_core.isClientLogUploading = true; });
  }

 private:
  HubCore& m_core;
};
