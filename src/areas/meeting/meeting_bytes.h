// Meetings and profiles as bytes, for other processes and from other channels.
#pragma once

#include "core/hub_core.h"
#include "web_service_meeting_api.h"

class MeetingBytes : public virtual INVWebServiceMeetingAPI {
 public:
  explicit MeetingBytes(HubCore& core) : m_core(core) {}

  bool DecodeMeetingResponseBlob(const Text& text, MeetingResponseBlobInfo_s& info) override;
  bool SerializeMeetingItemToBuffer(const quro_data::INVMeetingItem* item,
                                    std::string& bytes) override;
  bool SerializeUserProfileToBuffer(const NV_webservice::INVUserProfile* profile,
                                    std::string& bytes) override;

 private:
  HubCore& m_core;
};
