// Finds the bridge to the host's meetings, anew each time, since the host may load it at any time.
#pragma once

#include "include/meeting_bridge.h"

/// Null when the host has none.
IWelmMessageQueueService* WelmMQ_GetService();

/// Each is null when the bridge isn't loaded, or doesn't offer it.
template <class Interface>
Interface* FindInMeetingBridge() {
  IWelmMessageQueueService* const service = WelmMQ_GetService();
  auto* const bridge = service ? service->GetModule("com.qurous.module.qmmeeting.bridge") : nullptr;
  return bridge ? static_cast<Interface*>(bridge->QueryInterface(Interface::kClassId)) : nullptr;
}
