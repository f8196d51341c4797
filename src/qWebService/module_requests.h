// Requests that the host words itself and hands over as an encoded message.
#pragma once

#include "core/hub_core.h"
#include "qWebService/dns_txt_lookups.h"
#include "url_request_params.h"
#include "web_service_api.h"

class ModuleRequests : public virtual INVWebServiceAPI {
 public:
  explicit ModuleRequests(HubCore& core);

  bool HandleQBRequest(const Text& envelope) override;

 protected:
  DnsTxtLookups m_dnsLookups;

 private:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;

  bool DoQBUrlRequest(const UrlRequestParams_s& params);
  void RequestDoneForQBUrlRequest(const CHttpRequest& request, bool failed);

  HubCore& m_core;
};
