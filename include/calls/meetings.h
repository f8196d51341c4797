// Starting and joining a meeting, over whichever way gets through first.
#pragma once

#include "callbackable_entity.h"
#include "records/meeting_calls.h"
#include "shared_models.h"
#include "transfer_statistics.h"

struct ServerOption {
  Welm::CStringT value, key;
  int32_t flag = 0;
};

/// What comes back. Without a meeting, the result code and the error's texts say why.
struct MeetingOutcome : MeetingOutcomeData {
  TransferStatistics_s m_transferStats;
  std::vector<ServerOption> m_serverOptions;
  UserProfilePtr m_profile;
};

struct qStartInstanceMeetingRequestEntity : NV_webservice::CallbackableEntity, MeetingOutcome {
  qStartInstanceMeetingRequestEntity() { m_entityType = 50015, m_protoReply = 1; }

  MeetingItemPtr m_meetingItem;
  Welm::CStringT m_meetingTrackId;
  Welm::CStringT m_unifiedTrackingId;
  Welm::CStringT m_imSessionId;
  int32_t m_imSync = 0;
  int32_t m_itemOptionBit = 0;
  Welm::CSensitiveStringT m_webToken;
  int32_t m_cfmOption = 0;
  Welm::CStringT m_ipForQc;
  Welm::CSensitiveStringT m_qdmToken;

  MeetingItemPtr m_startedMeeting;
};

struct qJoinExistedMeetingRequestEntity : NV_webservice::CallbackableEntity,
                                          JoinMeetingInput,
                                          MeetingOutcome {
  qJoinExistedMeetingRequestEntity() { m_entityType = 50016, m_protoReply = 1; }

  int64_t m_clientAction = 0;
  MeetingItemPtr m_joinedMeeting;
};

/// Who starts a meeting through the lightweight SDK.
class ILiteMeetingSource {
 public:
  virtual ~ILiteMeetingSource() = default;
  virtual MeetingItemPtr GetMeetingItem() = 0;
  virtual Welm::CStringT GetMeetingTrackId() = 0;
};

struct qStartInstanceMeeting4LiteSDKRequestEntity : NV_webservice::CallbackableEntity,
                                                    MeetingOutcome {
  qStartInstanceMeeting4LiteSDKRequestEntity() { m_entityType = 50017, m_protoReply = 1; }

  std::shared_ptr<ILiteMeetingSource> m_startSource;

  MeetingItemPtr m_startedMeeting;
};
