// Shares to room systems, pairs clients with meetings, and tells who sits in which breakout room.
#pragma once

#include "core/hub_core.h"
#include "web_service_meeting_api.h"
#include "web_service_room_api.h"

class Rooms : public virtual INVWebServiceMeetingAPI, public virtual IRoomSharing {
 public:
  using Secret = Welm::CSensitiveStringT;
  using Text = Welm::CStringT;

  explicit Rooms(HubCore& core);

  bool BoPreAssignInfo(const Text& url, const Text& meetingNumber,
                       const Secret& userToken) override;
  bool PairingCode(int64_t meetingId, const Secret& pairingCode, const Secret& password,
                   Text& requestId) override;
  bool VerifyHostKey(int64_t meetingId, const Secret& hostKey, Text& requestId,
                     const Secret& imKey) override;

  bool RequestVersionFile() override;
  bool QuroPresence_GetSecurityKey(Text& requestId, int32_t supports8BitKey) override;
  bool QuroPresence_GetRoomAddr(const Secret& shareKey, Text& requestId, int32_t flag) override;
  bool DirectShare_DeleteParingCode(Text& requestId) override;
  bool DirectShare_BindParingCodeWithMeeting(const Secret& shareKey, int64_t meetingNumber,
                                             Text& requestId) override;
  bool QuroPresence_UpdateInfo(const QHInfosData& info, Text& requestId) override;
  bool ServiceAccountGetAccessToken(const Secret& token, const Text& roomEmail,
                                    Text& requestId) override;

 private:
  HubCore& m_core;
};
