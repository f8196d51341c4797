// The business services as a part of the hub.
#pragma once

#include "areas/biz/services.h"
#include "web_service_api.h"

class BizApi : public virtual INVWebServiceAPI {
 public:
  explicit BizApi(HubCore& core) : m_services(core) {
    core.SendBizCall = [this](BizOperation operation, auto record) {
      return GetBizServicePT().Send(operation, std::move(record));
    };
  }

  IqWebServicePT& GetBizServicePT() override { return m_services.GetBizServicePT(); }
  IqWebServiceMeeting& GetBizServiceMeeting() override { return m_services.GetBizServiceMeeting(); }
  IqWebServiceClips& GetBizServiceClips() override { return m_services.GetBizServiceClips(); }

 private:
  BizServices m_services;
};
