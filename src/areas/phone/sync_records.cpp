#include "areas/phone/sync_records.h"

#include <pbx.pb.h>

#include "records/phone_proto.h"
#include "serialize/record.h"

namespace {

void SetList(CloudPBXCallHistoryItem& item, int32_t list) {
  item.historyType = list;
}

void SetList(PBXVoiceMailData& item, int32_t list) {
  item.voiceMailType = list;
}

template <class Message, class Item>
void AppendList(const Repeated<Message>& from, int32_t list, const char* label,
                std::vector<std::unique_ptr<Item>>& to) {
  to.reserve(to.size() + from.size());
  ListLog log(from.size());
  for (const Message& message : from) {
    log.Next();
    if (ListLog::Takes()) {
      Welm::LogFrom(kPhoneLog, Welm::LogLevel::Info, "[qp_common] ", label, " : ", list);
    }
    Item& item = *to.emplace_back(std::make_unique<Item>());
    FromProtoToData(message, item);
    SetList(item, list);
  }
}

constexpr char kCalls[] = "CloudPBXCallHistoryType", kVoicemails[] = "PBXVoiceMailType";

}  // namespace

void AppendCalls(const PhoneSync& m, std::vector<std::unique_ptr<CloudPBXCallHistoryItem>>& calls) {
  AppendList(m.callloglist1(), 0, kCalls, calls);
  AppendList(m.callloglist2(), 1, kCalls, calls);
  AppendList(m.callloglist3(), 2, kCalls, calls);
  AppendList(m.callloglist4(), 3, kCalls, calls);
}

void AppendVoicemails(const PhoneSync& m,
                      std::vector<std::unique_ptr<PBXVoiceMailData>>& voicemails) {
  AppendList(m.voicemaillist5(), 0, kVoicemails, voicemails);
  AppendList(m.voicemaillist6(), 1, kVoicemails, voicemails);
  AppendList(m.voicemaillist7(), 2, kVoicemails, voicemails);
  AppendList(m.voicemaillist8(), 3, kVoicemails, voicemails);
}

void FromProtoToData(const PhoneSync& m, NV_webservice::CloudPBXSyncResponse& r) {
  AppendCalls(m, r.callHistoryItems);
  AppendVoicemails(m, r.voiceMailItems);
  // The second group has no list of the third kind.
  AppendList(m.callloglist15(), 0, kCalls, r.callHistoryItems);
  AppendList(m.callloglist16(), 1, kCalls, r.callHistoryItems);
  AppendList(m.callloglist17(), 3, kCalls, r.callHistoryItems);
  AppendList(m.voicemaillist18(), 0, kVoicemails, r.voiceMailItems);
  AppendList(m.voicemaillist19(), 1, kVoicemails, r.voiceMailItems);
  AppendList(m.voicemaillist20(), 3, kVoicemails, r.voiceMailItems);

  r.syncToken = {};
  r.forcefsync = r.trashedCount = r.unreadCount = Optional<int32_t>();
  if (m.has_synctoken()) r.syncToken = m.synctoken().c_str();
  if (m.has_forcefsync()) r.forcefsync = Logged("forcefsync", m.forcefsync());
  if (m.has_trashedcount()) r.trashedCount = Logged("trashedcount", m.trashedcount());
  if (m.has_unreadcount()) r.unreadCount = Logged("unreadcount", m.unreadcount());
}

void NV_webservice::Read(SyncedRecords& r, const com::norvane::pbx::proto::ResponseEx& reply) {
  if (!reply.has_pbxresolvedsyncresponse()) return;
  FromProtoToData(reply.pbxresolvedsyncresponse(), r.syncResponse);
}
