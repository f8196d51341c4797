// What is asked and done about one meeting. The answer stands in the same record.
#pragma once

#include <map>
#include <optional>

#include "base_request.h"
#include "records/amendment.h"
#include "records/catalogue.h"

/// Texts and numbers for the profile, as the server wants them.
struct ProfileAmendmentRequest : BaseRequest {
  ProfileAmendmentRequest() : BaseRequest(1) {}

  struct Parameter {
    Welm::CStringT m_text;
    int64_t m_number = 0;
  };
  std::vector<Parameter> m_parameters;

  ProfileAmendmentData m_amendment;
};

struct ConfUpgradeRequest : BaseRequest {
  ConfUpgradeRequest() : BaseRequest(4) {}

  Welm::CSensitiveStringT m_token;
};

/// Whether there is room for another recording.
struct CmrChkpriRequest : BaseRequest {
  CmrChkpriRequest() : BaseRequest(5) {}

  Welm::CStringT m_meetingNumber;

  int64_t m_field46 = 0;  // the server's own number
  RecordingStorageData m_storage;
};

/// Switches a feature of a meeting. Only the first entry counts.
struct ConfAmendmentRequest : BaseRequest {
  ConfAmendmentRequest() : BaseRequest(8) {}

  struct Feature {
    std::optional<Welm::CStringT> m_name;
    std::optional<int64_t> m_value;
  };
  Welm::CStringT m_meetingId;
  std::vector<Feature> m_features;

  ProfileAmendmentData m_amendment;
};

struct SpotActiveMembersRequest : BaseRequest {
  SpotActiveMembersRequest() : BaseRequest(49) {}

  Welm::CStringT m_spotId;

  Welm::CStringT m_reply;  // JSON
};

/// Adds the contacts of an invitation.
struct CopyInvitationRequest : BaseRequest {
  CopyInvitationRequest() : BaseRequest(56) {}

  Welm::CStringT m_addedEmail;
};

/// Keys with which invited people get in.
struct InviteeCredentialRequest : BaseRequest {
  InviteeCredentialRequest() : BaseRequest(57) {}

  enum Source : int32_t { kChat, kContact, kPhone, kPhoneNetwork };

  Welm::CStringT m_meetingNumber;
  Welm::CStringT m_meetingId;
  Welm::CSensitiveStringT m_password;
  std::vector<std::string> m_userIds;
  std::vector<std::string> m_jids;
  std::vector<std::string> m_phoneNumbers;
  int32_t m_source = kChat;

  std::map<Welm::CStringT, Welm::CStringT> m_credentials;  // by invitee
};

/// Takes a meeting over from another device, or to a room.
struct MoveMeetingRequest : BaseRequest {
  MoveMeetingRequest() : BaseRequest(103) {}

  Welm::CStringT m_deviceCode;
  Welm::CSensitiveStringT m_joinEventToken;
  int64_t m_meetingNumber = 0;
  Welm::CStringT m_vanityName;
  Welm::CSensitiveStringT m_password;

  Welm::CStringT m_actionId;
};

/// Of a room.
struct LeaveMeetingRequest : BaseRequest {
  LeaveMeetingRequest() : BaseRequest(109) {}

  Welm::CStringT m_deviceCode;
  Welm::CStringT m_jid;
  bool m_endsMeeting = false;
};

struct ConfInviteesRequest : BaseRequest {
  ConfInviteesRequest() : BaseRequest(110) {}

  Welm::CStringT m_meetingNumber;
  Welm::CSensitiveStringT m_token;
  int64_t m_occurrenceTime = 0;
  Welm::CStringT m_meetingMasterEventId;

  std::vector<MeetingInviteeItem> m_invitees;
};

struct ConfSubscribeRequest : BaseRequest {
  ConfSubscribeRequest() : BaseRequest(111) {}

  Welm::CStringT m_meetingNumber;
  int64_t m_occurrenceTime = 0;
  Welm::CStringT m_meetingMasterEventId;
};

struct PelkaRecordingRequest : BaseRequest {
  PelkaRecordingRequest() : BaseRequest(239) {}

  Welm::CStringT m_meetingNumber;
  Welm::CSensitiveStringT m_userToken;
  Welm::CStringT m_checked;
};

struct DownloadIcsRequest : BaseRequest {
  DownloadIcsRequest() : BaseRequest(243) {}

  int64_t m_meetingNumber = 0;

  Welm::CStringT m_calendar;
};

/// The result of a success is 200.
struct DasDocumentRequest : BaseRequest {
  DasDocumentRequest() : BaseRequest(308) {}

  Welm::CStringT m_documentId;  // as the service has it afterwards
  Welm::CSensitiveStringT m_accessToken;

  Welm::CStringT m_documentName;
  Welm::CStringT m_previewUrl;
  int64_t m_createTime = 0;
  int64_t m_updateTime = 0;
};
