// Client logs are uploaded one after the other.
#pragma once

#include "areas/client/log_uploads.h"
#include "qNet/url_request_client.h"

class ClientLogQueue : public HubService {
 public:
  explicit ClientLogQueue(HubCore& core) : m_core(core) {}

  void OnIdle(Welm::Time) override {
    if (IsSendingClientLogs(m_core)) return;
    m_core.client->SendNextSerialRequest([this](NV_webservice::httprequest::CHttpRequest& request) {
      // That of a former user still counts, but doesn't say any more whose it is.
      if (!m_core.context.RenewCommonHeaders(request)) request.ClearCookies();
    });
  }

 private:
  HubCore& m_core;
};
