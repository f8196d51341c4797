// What a sync brings: calls and voicemails, each with the number of the list that it came in.
#pragma once

#include "phone/phone_requests.h"

namespace com::norvane::pbx::proto {
class PBXResolvedSyncResponseEx;
class ResponseEx;
}  // namespace com::norvane::pbx::proto

using PhoneSync = com::norvane::pbx::proto::PBXResolvedSyncResponseEx;

/// Everything. What is there stays, but for the token and the counts.
void FromProtoToData(const PhoneSync& m, NV_webservice::CloudPBXSyncResponse& r);

// Only the first four lists of each kind.
void AppendCalls(const PhoneSync& m, std::vector<std::unique_ptr<CloudPBXCallHistoryItem>>& calls);
void AppendVoicemails(const PhoneSync& m,
                      std::vector<std::unique_ptr<PBXVoiceMailData>>& voicemails);

namespace NV_webservice {

void Read(SyncedRecords& r, const com::norvane::pbx::proto::ResponseEx& reply);

}  // namespace NV_webservice
