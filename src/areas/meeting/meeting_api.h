// All that the host can ask about meetings.
#pragma once

#include "areas/meeting/meeting_app.h"
#include "areas/meeting/meeting_bytes.h"
#include "areas/meeting/meeting_objects.h"
#include "areas/meeting/meeting_requests.h"
#include "areas/meeting/meeting_status.h"
#include "areas/meeting/meetings.h"
#include "areas/meeting/moderation.h"
#include "areas/meeting/notices.h"
#include "areas/meeting/recordings.h"
#include "areas/meeting/rooms.h"

class MeetingApi : public MeetingApp,
                   public MeetingBytes,
                   public MeetingNotices,
                   public MeetingObjects,
                   public MeetingStatus,
                   public Meetings,
                   public Moderation,
                   public Recordings,
                   public Rooms {
 public:
  explicit MeetingApi(HubCore& core)
      : MeetingApp(core),
        MeetingBytes(core),
        MeetingNotices(core),
        MeetingObjects(core),
        MeetingStatus(core),
        Meetings(core),
        Recordings(core),
        Rooms(core) {
    AddMeetingRequests(core.typedRequests);
  }
};
