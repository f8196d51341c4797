// Which version of the client is current, and what is new in it.
#pragma once

#include <optional>

#include "callbackable_entity.h"
#include "shared_models.h"

/// What the host's settings say about updates. Offered by the host under `kClassId`; without it
/// nothing is configured.
class IQuroUpdatePolicy {
 public:
  static constexpr char kClassId[] = "QuroUpdatePolicy";
  virtual ~IQuroUpdatePolicy() = default;
  virtual bool IsAU2Configured() = 0;
  virtual bool IsAU2Enabled() = 0;
  virtual bool IsUpdateSpecificVersion() = 0;
  virtual Welm::CStringT GetUpdateSpecificVersion() = 0;
  /// "0" and "1" are the slow and the fast one; servers know others by their own text.
  virtual Welm::CStringT GetAU2UpdatingChannel() = 0;
  virtual bool IsLimitManualUpdateVersion() = 0;
};

struct ReleaseNotes {
  Welm::CStringT m_clientVersion;
  Welm::CStringT m_releaseNotes;
  Welm::CStringT m_autoUpdate;
  Welm::CStringT m_brandingImageUrl;
  Welm::CStringT m_roomBrandingImageUrl;
  UserProfilePtr m_profile;
  MeetingItemPtr m_meetingItem;
  // The server's own numbers. 100: it has sent no status.
  int32_t m_billingStatus = 0;
  std::optional<int32_t> m_billingValue2;
  std::optional<int32_t> m_billingValue3;
  Welm::CStringT m_lhsLuv;
};

/// A reply without a version fails, and yet brings profile and meeting.
struct qReleaseNoteRequestEntity : NV_webservice::CallbackableEntity, ReleaseNotes {
  qReleaseNoteRequestEntity() { m_entityType = 50004, m_protoReply = 1; }

  int32_t m_manual = 0;      // not 0: the user has asked
  Welm::CStringT m_baseUrl;  // empty: the web server
};
