#include "areas/meeting/meeting_history.h"

#include <response.pb.h>

#include "meeting/recordings.h"
#include "platform/stores.h"
#include "serialize/message_buffer.h"
#include "serialize/record.h"

using namespace com::norvane::webapp::proto;

namespace {

template <class Message, class Elements, class List>
std::string Serialize(Elements* (Message::*elements)(), const List& list) {
  Message message;
  Put(list, (message.*elements)(), How::All);
  return message.SerializeAsString();
}

template <class Message, class Elements, class List>
void Parse(const std::string& bytes, const Elements& (Message::*elements)() const, List& list) {
  Message message;
  if (ParseProtoFromBuffer(message, bytes)) Append((message.*elements)(), list);
}

}  // namespace

void QMMeetingHistoryItem::FillFromProto(const HistoryMeetingProto& meeting) {
  constexpr int64_t kMillisecondsPerSecond = 1000;
  FromProtoToData(meeting, *this);
  auto* const store = Welm::GetQuroAppPropDataApi<IRecordingStore>();
  if (!store) return;
  for (HistoryLocalRecordingInfo& recording : localRecordings) {
    recording.storeEntryId =
        store->FindKey(meetingNumber, recording.timeMs / kMillisecondsPerSecond);
  }
}

bool QMMeetingHistoryItem::CopyFrom(const IQMMeetingHistoryItem* other) {
  const auto* const item = dynamic_cast<const QMMeetingHistoryItem*>(other);
  if (item) *this = *item;
  return item != nullptr;
}

void QMMeetingHistoryItem::SetMeetingKindFromCode(int32_t code) {
  SetMeetingKind(MeetingKindFromCode(code));
}

int32_t QMMeetingHistoryItem::RemoveLocalRecording(int64_t storeEntryId) {
  const auto recording =
      std::ranges::find(localRecordings, storeEntryId, &HistoryLocalRecordingInfo::storeEntryId);
  if (recording == localRecordings.end()) return -1;
  localRecordings.erase(recording);
  return 0;
}

std::string QMMeetingHistoryItem::SerializeSummaryItems() const {
  return Serialize(&SummaryListProto::mutable_summaries, summary.summaryItems);
}

void QMMeetingHistoryItem::ParseSummaryItems(const std::string& bytes) {
  Parse(bytes, &SummaryListProto::summaries, summary.summaryItems);
}

std::string QMMeetingHistoryItem::SerializeNextSteps() const {
  return Serialize(&NextStepListProto::mutable_nextsteps, summary.nextSteps);
}

void QMMeetingHistoryItem::ParseNextSteps(const std::string& bytes) {
  Parse(bytes, &NextStepListProto::nextsteps, summary.nextSteps);
}

std::string QMMeetingHistoryItem::SerializeInvitees() const {
  return Serialize(&InviteeListProto::mutable_invitees, invitees);
}

void QMMeetingHistoryItem::ParseInvitees(const std::string& bytes) {
  if (bytes.empty()) return;
  invitees.clear();
  Parse(bytes, &InviteeListProto::invitees, invitees);
}
