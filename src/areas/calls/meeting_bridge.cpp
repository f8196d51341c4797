#include "areas/calls/meeting_bridge.h"

#include "platform/host.h"

IWelmMessageQueueService* WelmMQ_GetService() {
  return static_cast<IWelmMessageQueueService*>(
      Welm::GetQuroCommonInterface(IWelmMessageQueueService::kClassId));
}
