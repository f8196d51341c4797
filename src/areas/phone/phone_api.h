// The phone as the host finds it at the hub.
#pragma once

#include "areas/phone/phone_service.h"

class PhoneApi : public virtual IPhoneApi {
 public:
  explicit PhoneApi(HubCore& hub) : m_phone(hub) {}

  PBXWebService& GetPBXWebService() override { return m_phone; }
  const IRequestTracker* GetPbxRequestTracker(
      const NV_webservice::PBXWebRequestBase& request) override {
    return m_phone.GetRequestTracker(request);
  }
  bool DecodeMissedCallInfos(const Welm::CStringT& text,
                             std::vector<PBXMissedCallInfo_s>& calls) override;
  bool DecodeVoicemailInfos(const Welm::CStringT& text,
                            std::vector<PBXVoicemailInfo_s>& voicemails) override;
  bool DecodePhoneMessageInfo(const Welm::CStringT& text, PBXMessageInfo_s& message) override;

 private:
  PBXWebService m_phone;
};
