// What is asked about a meeting before it is changed, and about past ones. The answer stands in the
// same record.
#pragma once

#include <vector>

#include "base_request.h"
#include "records/meeting_history.h"
#include "shared_models.h"

/// A meeting as the user may change it, with the occurrences of a series.
struct ConfMRequest : BaseRequest {
  explicit ConfMRequest(bool ofAccount = false) : BaseRequest(ofAccount ? 120 : 105) {}

  Welm::CStringT m_meetingNumber;
  Welm::CStringT m_featureType, m_language;  // not for one of the account's
  Welm::CStringT m_source;
  bool m_singleOccurrence = false;
  Welm::CStringT m_occurrence;
  Welm::CStringT m_meetingMasterEventId;

  bool m_hasError = false;  // there is no meeting
  MeetingItemPtr m_meeting;
  std::vector<MeetingItemPtr> m_occurrences;
  Welm::CStringT m_errorMessage;
};

/// Changes a meeting. Only its result counts.
struct ConfUmRequest : BaseRequest {
  ConfUmRequest() : BaseRequest(230) {}

  MeetingItemPtr m_meeting;
  Welm::CStringT m_timeZoneId;
};

/// With this token, a participant becomes the host.
struct ConfShkRequest : BaseRequest {
  ConfShkRequest() : BaseRequest(235) {}

  Welm::CStringT m_meetingNumber;
  Welm::CSensitiveStringT m_userToken;

  Welm::CSensitiveStringT m_hostKeyToken;
};

// Past meetings.

using MeetingHistoryPtr = std::shared_ptr<quro_data::IQMMeetingHistoryItem>;

struct MeetingHistoryRequest : BaseRequest {
  using BaseRequest::BaseRequest;

  Welm::CStringT m_source;

  std::vector<MeetingHistoryPtr> m_meetings;
  Welm::CStringT m_errorMessage;
};

struct ConfHRequest : MeetingHistoryRequest {
  ConfHRequest() : MeetingHistoryRequest(240) {}

  Welm::CStringT m_startTime, m_endTime;
  int32_t m_pageSize = 0;
  bool m_onlyOneUser = false;

  // Where the next page begins. This request can't ask for it.
  int64_t m_nextValueA = 0, m_nextValueB = 0;
  Welm::CStringT m_nextMeetingId;
};

struct ConfHmRequest : MeetingHistoryRequest {
  ConfHmRequest() : MeetingHistoryRequest(241) {}

  Welm::CStringT m_meetingId;
};

struct UpdateSummaryRequest : MeetingHistoryRequest {
  UpdateSummaryRequest() : MeetingHistoryRequest(307) {}

  Welm::CStringT m_meetingId, m_summaryId, m_hostId;
  Welm::CStringT m_summary, m_stepHtml;
};
