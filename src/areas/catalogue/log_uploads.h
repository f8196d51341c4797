// Takes what the monitor log uploads to its servers.
#pragma once

#include <list>
#include <memory>

#include "catalogue/log_uploads.h"
#include "core/hub_core.h"
#include "telemetry/monitor_log/log_uploader.h"

class LogUploads : public NV_webservice::LogUploader {
 public:
  explicit LogUploads(HubCore& core) : m_core(core) {}

  bool Send(NV_webservice::LogUpload upload, Done done) override;

 private:
  bool Send(std::unique_ptr<BaseRequest> request);
  void Forget(const BaseRequest& request);

  HubCore& m_core;
  std::list<std::unique_ptr<BaseRequest>> m_underWay;
  std::unique_ptr<BaseRequest> m_last;  // has ended
};
