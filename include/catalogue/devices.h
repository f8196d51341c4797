// What the client reports of itself, its phone and its room system.
#pragma once

#include <optional>

#include "base_request.h"
#include "records/room.h"

/// A remote-control session between two participants.
struct AddRemoteSessionRequest : BaseRequest {
  AddRemoteSessionRequest() : BaseRequest(3) {}

  Welm::CStringT m_meetingId;
  Welm::CStringT m_controllerId;
  Welm::CStringT m_controllerName;
  Welm::CStringT m_controllerEmail;
  Welm::CStringT m_remoteId;
  Welm::CStringT m_remoteName;
  Welm::CStringT m_remoteEmail;
  // The server's own numbers, passed on as they are.
  int64_t m_field8 = 0;
  int64_t m_field9 = 0;
  int64_t m_field10 = 0;
};

struct SipPhoneStatusRequest : BaseRequest {
  SipPhoneStatusRequest() : BaseRequest(6) {}

  SipPhoneIntegrationData m_phone;
};

struct DeviceUpdateRequest : BaseRequest {
  DeviceUpdateRequest() : BaseRequest(7) {}

  enum Action : int32_t { kUpdate = 1, kDelete = 2 };

  int32_t m_action = 0;
  bool m_deviceInfoOnly = false;  // of an update
  DeviceInfoData m_device;
  std::optional<Welm::CStringT> m_mdmDeviceId;
};

/// What a room system answers to a remote-control command.
struct RemoteControlCallbackRequest : BaseRequest {
  RemoteControlCallbackRequest() : BaseRequest(11) {}

  struct HealthcareAlarm {
    std::optional<int32_t> m_field1;  // the server's own number
    std::optional<Welm::CStringT> m_roomId;
  };
  struct OtherMeeting {
    std::optional<int32_t> m_field1;  // the server's own number
    std::optional<Welm::CStringT> m_joinUrl;
    std::optional<Welm::CStringT> m_sipAddress;
    std::optional<Welm::CStringT> m_meetingId;
    std::optional<Welm::CSensitiveStringT> m_passcode;
  };
  struct MeetingJoin {
    std::optional<OtherMeeting> m_meeting;
    std::optional<Welm::CStringT> m_roomId;
    std::optional<Welm::CStringT> m_joinTime;
  };

  Welm::CStringT m_commandId;
  int32_t m_outcome = 0;  // the server's own number
  std::optional<Welm::CStringT> m_message;
  std::optional<int32_t> m_field5;  // the server's own number
  std::optional<MeetingREQData> m_meeting;
  std::optional<HealthcareAlarm> m_alarm;
  std::optional<MeetingJoin> m_join;
};

struct CallLogRequest : BaseRequest {
  CallLogRequest() : BaseRequest(31) {}

  Welm::CStringT m_userId;
  Welm::CStringT m_incomingNumber;
  Welm::CStringT m_extension;
  Welm::CStringT m_remark;
  Welm::CStringT m_companyNumber;
  Welm::CStringT m_peerNumber;
  Welm::CStringT m_peerName;
  // The server's own numbers, passed on as they are.
  int32_t m_field2 = 0;
  int64_t m_field6 = 0;
};
