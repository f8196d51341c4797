// A host that writes down what it hears about meetings: the code first, then what came with it.
#pragma once

#include "areas/meeting/meeting_api.h"
#include "model/meeting_item.h"
#include "model/user_profile.h"
#include "tests/support/recording_host.h"

/// The area without the models' own faces, which the hub adds.
struct MeetingFaces : MeetingApi {
  using MeetingApi::MeetingApi;
  std::unique_ptr<NV_webservice::INVUserProfile> CreateUserProfileFromBytes(
      std::string_view) override {
    return nullptr;
  }
  std::unique_ptr<quro_data::INVMeetingLayout> CreateMeetingLayoutFromBytes(
      std::string_view) override {
    return nullptr;
  }
};

struct MeetingHost : RecordingHost, IQuroMeetingAppWebAPISink {
  using Secret = Welm::CSensitiveStringT;
  using Text = Welm::CStringT;

  static std::string TopicOf(const MeetingItemPtr& item) {
    return item ? "'" + item->GetTopic() + "'" : "no meeting";
  }
  static std::string TopicsOf(const std::vector<MeetingItemPtr>& items) {
    std::string topics;
    for (const auto& item : items) topics += (topics.empty() ? "" : " ") + TopicOf(item);
    return "[" + topics + "]";
  }

  // The client, as requests show it.
  Text GetClientGUID() override { return "guid-1"; }
  Text GetDeviceId() override { return "m"; }
  void GetDeviceName(Text& name) override {
    name = "pc";
    if (asked) asked();
  }

  void NotifyLocalAddressChanged(const Text&, const Text&) override {}

  // Requests of all kinds. Redirects and failures are told for every request, and not repeated
  // here.
  void OnRequestIssue(const Text&, int32_t issue, uint32_t code) override {
    if (issue != kRedirected && issue != kNoConnection) Note("OnRequestIssue", issue, code);
  }
  void OnReplyFlag(int32_t value) override { Note("OnReplyFlag", value); }
  void OnUserInfoRecordChanged(const Text& id, int32_t kind, const FrenloAuthInfo& info) override {
    Note("OnUserInfoRecordChanged", id, kind, info.ownerText);
  }

  // Meetings.
  void OnListMeetingDone(const Text&, int32_t code, const MeetingListResult_s& r) override {
    Note("OnListMeetingDone", code, TopicsOf(r.items), r.totalCount, r.inverseFlag, r.tag);
  }
  void OnListChannelMeetingDone(const Text&, int32_t code, const MeetingListResult_s& r) override {
    Note("OnListChannelMeetingDone", code, TopicsOf(r.items), r.totalCount, r.listKind);
  }
  void OnScheduleMeetingDone(const Text& id, int32_t code,
                             const ScheduleMeetingResult_s* result) override {
    NoteSchedule("OnScheduleMeetingDone", id, code, result);
  }
  void OnEditMeetingDone(const Text& id, int32_t code,
                         const ScheduleMeetingResult_s* result) override {
    NoteSchedule("OnEditMeetingDone", id, code, result);
  }
  void OnPreScheduleDone(const Text&, int32_t code,
                         const std::vector<MeetingItemPtr>& items) override {
    Note("OnPreScheduleDone", code, TopicsOf(items));
  }
  void OnGetMeetingObjectDone(const Text&, int32_t code, const MeetingItemPtr& item,
                              const MeetingStatusInfo_s& info) override {
    Note("OnGetMeetingObjectDone", code, TopicOf(item), info.tlsVersionClass);
  }
  void OnGetMeetingStatusDone(const Text&, int32_t code, const MeetingItemPtr& item,
                              const MeetingStatusInfo_s& info) override {
    Note("OnGetMeetingStatusDone", code, TopicOf(item));
    status = info;
  }
  void OnGetUserInfoDone(const Text&, int32_t code, const UserProfilePtr& profile) override {
    Note("OnGetUserInfoDone", code, profile ? profile->GetName() : "nobody");
  }
  void OnMeetingStatusCheckDone(const Text& id, int32_t code, const Text& meetingId) override {
    Note("OnMeetingStatusCheckDone", code, id, meetingId);
  }
  void OnStartMeetingDone(const Text&, int32_t code, const MeetingItemPtr& item) override {
    Note("OnStartMeetingDone", code, TopicOf(item));
  }
  void OnEndMeetingDone(const Text&, int32_t code) override { Note("OnEndMeetingDone", code); }
  void OnDeleteMeetingDone(const Text&, int32_t code, int64_t number, const Text& origin,
                           int64_t occurrence) override {
    Note("OnDeleteMeetingDone", code, number, origin, occurrence);
  }
  void OnDeleteMeetingRecordDone(const Text&, int32_t code,
                                 const DeleteMeetingParams_s& record) override {
    Note("OnDeleteMeetingRecordDone", code, record.meetingNumber, record.occurrence);
  }

  // Recordings and notices.
  void OnListRecordingDone(const Text&, int32_t code,
                           const std::vector<IRecording*>& recordings) override {
    Note("OnListRecordingDone", code, recordings.size());
  }
  void OnSyncLocalRecordingsDone(const Text&, int32_t code) override {
    Note("OnSyncLocalRecordingsDone", code);
  }
  void OnDeleteLocalRecordingDone(const Text&, int32_t code) override {
    Note("OnDeleteLocalRecordingDone", code);
  }
  void OnConfNotifyDone(const Text&, int32_t code) override { Note("OnConfNotifyDone", code); }
  void OnUpdateMeetingTopicDone(const Text&, int32_t code) override {
    Note("OnUpdateMeetingTopicDone", code);
  }
  void OnReqSMSVerifyCodeDone(const Text&, int32_t code, const MeetingItemPtr& item) override {
    Note("OnReqSMSVerifyCodeDone", code, TopicOf(item));
  }
  void OnVerifySMSCodeDone(const Text&, int32_t code, const MeetingItemPtr& item) override {
    Note("OnVerifySMSCodeDone", code, TopicOf(item));
  }

  // Rooms.
  void OnBoPreAssignInfoDone(const Text&, int32_t code,
                             const std::vector<CNVPreAssignBoItem>& rooms) override {
    std::string names;
    for (const auto& room : rooms) {
      names += room.GetName() + ":" + std::to_string(room.GetEmails().size()) + " ";
    }
    Note("OnBoPreAssignInfoDone", code, names);
  }
  void OnGetSecurityKeyDone(const Text&, int32_t code, const SecurityKeyRecord& key) override {
    Note("OnGetSecurityKeyDone", code, key.shareKey.Reveal(), key.shareKeyChars.Reveal(),
         key.aesKey.Reveal(), key.roomLimitedToken.Reveal(), key.keyValue);
  }
  void OnGetRoomAddrDone(const Text&, int32_t code, const Text& address, const Text&, const Text&,
                         const RoomEncryptionRecord& encryption,
                         const RoomOptionRecord& options) override {
    Note("OnGetRoomAddrDone", code, address, encryption.aesKey.Reveal(), options.jid);
  }
  void OnUpdateRoomInfoDone(const Text&, int32_t code) override {
    Note("OnUpdateRoomInfoDone", code);
  }
  void OnDeletePairingCodeDone(const Text&, int32_t code) override {
    Note("OnDeletePairingCodeDone", code);
  }
  void OnBindPairingCodeDone(const Text&, int32_t code) override {
    Note("OnBindPairingCodeDone", code);
  }
  void OnPairingCodeDone(const Text&, int32_t code) override { Note("OnPairingCodeDone", code); }
  void OnVerifyHostKeyDone(const Text&, int32_t code, const MeetingItemPtr& item) override {
    Note("OnVerifyHostKeyDone", code, TopicOf(item));
  }
  void OnServiceAccountTokenDone(const Text&, int32_t code, const Secret& token,
                                 int32_t lifetime) override {
    Note("OnServiceAccountTokenDone", code, token.Reveal(), lifetime);
  }

  // The running meeting.
  void OnPollActionResult(const Text&, int32_t code, int32_t action, const Text& pollingId,
                          const Text& report, const Text& error) override {
    Note("OnPollActionResult", code, action, pollingId, report, error);
  }
  void OnFetchPollResult(const Text&, int32_t code, const std::vector<PollPtr>& polls,
                         const PollFetchInfo& info) override {
    std::string names;
    for (const auto& poll : polls) names += poll->GetPollingName() + " ";
    Note("OnFetchPollResult", code, names, info.value10, info.value11, info.value12, info.value13);
  }
  void OnGetPollSecretResult(const Text&, int32_t code, const Secret& secret) override {
    Note("OnGetPollSecretResult", code, secret.Reveal());
  }
  void OnExpelAttendeeResult(const Text&, int32_t code, const Text& jid) override {
    Note("OnExpelAttendeeResult", code, jid);
  }
  void OnPromotePanelistResult(const Text&, int32_t code, const Text& jid) override {
    Note("OnPromotePanelistResult", code, jid);
  }
  void OnDePromotePanelistResult(const Text&, int32_t code, const Text& jid) override {
    Note("OnDePromotePanelistResult", code, jid);
  }
  void OnPracticeSessionResult(const Text&, int32_t code, int64_t number) override {
    Note("OnPracticeSessionResult", code, number);
  }
  void OnBindConfKeyValueResult(const Text&, int32_t code) override {
    Note("OnBindConfKeyValueResult", code);
  }

  MeetingStatusInfo_s status;
  std::function<void()> asked;  // for the name

 private:
  void NoteSchedule(const char* call, const Text&, int32_t code,
                    const ScheduleMeetingResult_s* result) {
    if (!result) return Note(call, code, "nothing");
    Note(call, code, TopicOf(result->item), result->occurrences.size(), result->hasError,
         result->errorMessage);
  }
};
