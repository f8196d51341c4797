// A past meeting as the host sees it.
#pragma once

#include "records/meeting_history_proto.h"

/// One of the four kinds that hosts know, or -1.
int32_t MeetingKindFromCode(int32_t code);

class QMMeetingHistoryItem final : public MeetingHistoryAccessors {
 public:
  /// For a new item.
  void FillFromProto(const com::norvane::webapp::proto::HistoryMeetingProto& meeting);

  bool CopyFrom(const IQMMeetingHistoryItem* other) override;

  void SetSixTextHeader(int32_t header) override { sixTextList.header = header; }
  int32_t GetSixTextHeader() const override { return sixTextList.header; }
  void SetTwoTextHeader(int32_t header) override { twoTextList.header = header; }
  int32_t GetTwoTextHeader() const override { return twoTextList.header; }
  int64_t GetEffectiveNumber() const override {
    return alternateNumber > 0 ? alternateNumber : meetingNumber;
  }
  void SetMeetingKindFromCode(int32_t code) override;
  /// 0, or -1 when there is none.
  int32_t RemoveLocalRecording(int64_t storeEntryId) override;

  // Its lists as bytes. Summaries and next steps grow by what is parsed, invitees are replaced.

  std::string SerializeSummaryItems() const override;
  void ParseSummaryItems(const std::string& bytes) override;
  std::string SerializeNextSteps() const override;
  void ParseNextSteps(const std::string& bytes) override;
  std::string SerializeInvitees() const override;
  void ParseInvitees(const std::string& bytes) override;
};
