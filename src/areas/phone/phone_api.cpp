#include "areas/phone/phone_api.h"

#include "areas/phone/phone_summaries.h"

bool PhoneApi::DecodeMissedCallInfos(const Welm::CStringT& text,
                                     std::vector<PBXMissedCallInfo_s>& calls) {
  NV_webservice::CloudPBXSyncResponse sync;
  if (!m_phone.DecodeResolvedSyncResponse(text, sync)) return false;
  ListMissedCalls(sync, calls);
  return true;
}

bool PhoneApi::DecodeVoicemailInfos(const Welm::CStringT& text,
                                    std::vector<PBXVoicemailInfo_s>& voicemails) {
  NV_webservice::CloudPBXSyncResponse sync;
  if (!m_phone.DecodeResolvedSyncResponse(text, sync)) return false;
  ListVoicemails(sync, voicemails);
  return true;
}

bool PhoneApi::DecodePhoneMessageInfo(const Welm::CStringT& text, PBXMessageInfo_s& message) {
  PBXPhoneMessageData record;
  return m_phone.DecodePhoneMessage(text, record) && Summarize(record, message);
}
