// What the host shows of phone records that it holds only as texts.
#pragma once

#include "phone/phone_service_api.h"

void ListMissedCalls(const NV_webservice::CloudPBXSyncResponse& sync,
                     std::vector<PBXMissedCallInfo_s>& calls);
void ListVoicemails(const NV_webservice::CloudPBXSyncResponse& sync,
                    std::vector<PBXVoicemailInfo_s>& voicemails);
/// False when the message has no id or no sender.
bool Summarize(const PBXPhoneMessageData& message, PBXMessageInfo_s& summary);
