// The three business services, for the host or for one agent.
#pragma once

#include "areas/biz/biz_row.h"

/// Null for an operation that nobody knows.
const BizRow* FindBizRow(BizOperation operation);

/// The calls of one service.
template <class Face>
class BizService final : public Face {
 public:
  explicit BizService(HubCore& core) : m_core(core) {}

  bool Send(BizOperation operation,
            std::shared_ptr<NV_webservice::CallbackableEntity> record) override;
  void SetSink(std::weak_ptr<qWebRequestAgent> agent) override;

 private:
  HubCore& m_core;
  std::weak_ptr<qWebRequestAgent> m_agent;
  bool m_hasAgent = false;  // once it is gone, nothing is sent
};

class BizServices : public virtual INVBizServices {
 public:
  explicit BizServices(HubCore& core, std::weak_ptr<qWebRequestAgent> agent = {});

  IqWebServicePT& GetBizServicePT() override;
  IqWebServiceMeeting& GetBizServiceMeeting() override;
  IqWebServiceClips& GetBizServiceClips() override { return m_clips; }

 private:
  const std::weak_ptr<qWebRequestAgent> m_agent;
  BizService<IqWebServicePT> m_pt;
  BizService<IqWebServiceMeeting> m_meeting;
  BizService<IqWebServiceClips> m_clips;
};

/// Those of the hub, which other areas use, too.
class BizApi : public BizServices {
 public:
  explicit BizApi(HubCore& core) : BizServices(core) {
    core.SendBizCall = [this](BizOperation operation, auto record) {
      return GetBizServicePT().Send(operation, std::move(record));
    };
  }
};
