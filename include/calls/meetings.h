// Starting and joining a meeting, over whichever way gets through first.
#pragma once

#include "callbackable_entity.h"
#include "records/meeting_calls.h"
#include "shared_models.h"
#include "transfer_statistics.h"

struct ServerOption {
  Welm::CStringT value, key;
  int32_t flag = 0;  // 1 or 0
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
  int32_t m_itemOptionBit = 0;  // for SetMeetingField190Bit21 of the item
  Welm::CSensitiveStringT m_webToken;
  int32_t m_cfmOption = 0;  // the server's own number
  Welm::CStringT m_ipForQc;
  Welm::CSensitiveStringT m_qdmToken;

  MeetingItemPtr m_startedMeeting;
};

struct ExtraJoinTarget {
  Welm::CStringT first, second;
  int64_t number = 0;
};

/// Which meeting, by what right, and who wants to join it.
struct JoinMeetingInput {
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;

  // One of them is enough.
  Text m_spotId, m_vanityUrl, m_sharingCode, m_meetingId, m_pmiUid;
  int64_t m_meetingNumber = 0;
  Text m_wd, m_dpPath;  // both together
  ExtraJoinTarget m_extraJoinTarget;

  Secret m_jmak, m_password, m_pk, m_tk, m_roomSecret, m_lepk, m_iak, m_joinToken;
  Text m_joinSType, m_sn, m_prevSharingCode;
  int64_t m_originalMeetingNumber = 0;

  Text m_userName, m_email, m_suid, m_uss, m_source, m_webParam, m_meetingTrackId,
      m_unifiedTrackingId, m_ipForQc;
  Secret m_webToken, m_qdmToken;
  int32_t m_customEmailByUser = 0, m_webUserDiffers = 0, m_needWebCheckDLP = 0;

  Text m_videoSdkGateway;  // "1": through the gateway
  int32_t m_qhMeeting = 0;
  int32_t m_previousErrorCode = 0;                    // of the last try
  int32_t m_rfValue = 0, m_cfm = 0, m_cfmOption = 0;  // the server's own numbers
};

struct qJoinExistedMeetingRequestEntity : NV_webservice::CallbackableEntity,
                                          JoinMeetingInput,
                                          MeetingOutcome {
  qJoinExistedMeetingRequestEntity() { m_entityType = 50016, m_protoReply = 1; }

  int64_t m_clientAction = 0;  // the server's own number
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
