// All that an area sees of the hub.
#pragma once

#include <memory>

#include "platform/worker.h"
#include "qWebService/sink_list.h"
#include "web_service_sink.h"

struct HubCore {
  SinkList<INVWebServiceSink> sinks;
  std::unique_ptr<Welm::Worker> worker;  // from after-init to before-term

  HubCore() = default;
  HubCore(const HubCore&) = delete;
};
