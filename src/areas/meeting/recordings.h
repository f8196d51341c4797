// Keeps the host's recordings and those on the web in step.
#pragma once

#include "core/hub_core.h"
#include "web_service_meeting_api.h"

class Recordings : public virtual INVWebServiceMeetingAPI {
 public:
  explicit Recordings(HubCore& core);

  bool ListRecording(Text& requestId, const Text& source) override;
  bool SyncLocalRec2Web(Text& requestId) override;
  bool DelLocalRecFrmWeb(Text& requestId, int64_t recordingKey) override;

 private:
  HubCore& m_core;
};
