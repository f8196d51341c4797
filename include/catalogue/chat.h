// Chats of meetings and channels: who writes there, what may be written, and what links show.
#pragma once

#include <set>
#include <vector>

#include "base_request.h"
#include "records/catalogue.h"

/// What the links of a message show. The result comes to the chat by another way.
struct LinkPreviewRequest : BaseRequest {
  LinkPreviewRequest() : BaseRequest(9) {}

  Welm::CStringT m_sessionId;
  Welm::CStringT m_messageGuid;
  Welm::CStringT m_sender;
  std::vector<Welm::CStringT> m_recipients;
  std::vector<Welm::CStringT> m_links;
};

/// The rules for what may be written in chats.
struct ChatModerationPolicyRequest : BaseRequest {
  ChatModerationPolicyRequest() : BaseRequest(206) {}

  enum Kind : int32_t { kChat = 1, kMeeting = 2, kBoth = 3 };

  int32_t m_kind = kBoth;
  bool m_isInMeeting = false;

  std::vector<ChatModerationPolicyItem> m_policies;
};

/// What shared links of a channel show, as JSON.
struct GetWhiteboardpreviewInfoRequest : BaseRequest {
  GetWhiteboardpreviewInfoRequest() : BaseRequest(42) {}

  Welm::CStringT m_baseUrl;
  Welm::CStringT m_sessionId;
  bool m_hasSession = false;
  std::set<Welm::CStringT> m_shareLinks;

  std::string m_reply;
};

/// A page of the chat of a meeting's card, as JSON.
struct MCC_SyncMessageRequest : BaseRequest {
  MCC_SyncMessageRequest() : BaseRequest(46) {}

  Welm::CStringT m_meetingId;
  int32_t m_pageSize = 0;
  Welm::CStringT m_lastValue;  // empty: the first page

  std::string m_reply;
};

struct MCC_SyncParticipantRequest : BaseRequest {
  MCC_SyncParticipantRequest() : BaseRequest(47) {}

  Welm::CStringT m_meetingId;

  std::string m_reply;
};

struct SM_SyncParticipantRequest : BaseRequest {
  SM_SyncParticipantRequest() : BaseRequest(48) {}

  Welm::CStringT m_meetingId;
  Welm::CStringT m_channelId;
  bool m_channelType = false;

  std::string m_reply;
};

struct ChatModerationNotifyRequest : BaseRequest {
  ChatModerationNotifyRequest() : BaseRequest(207) {}

  enum PolicyType : int32_t { kChat = 1, kMeeting = 2 };
  struct Violation {
    Welm::CStringT m_eventId;
    Welm::CStringT m_recipient;
    Welm::CStringT m_policyId;
    Welm::CStringT m_content;
    Welm::CStringT m_keyword;
    int32_t m_userAction = 0;  // the server's own number
    int64_t m_violateTime = 0;
    Welm::CStringT m_meetingId;
    Welm::CStringT m_messageTo;
    Welm::CStringT m_messageGroupType;
    int64_t m_messageTime = 0;
  };

  int32_t m_policyType = 0;
  std::vector<Violation> m_violations;

  uint32_t m_errorCode = 0;
};

struct ChatAttendeeItem {
  Welm::CStringT m_jid;
  Welm::CStringT m_displayName;
  Welm::CStringT m_avatar;
};

struct ChatAttendeesQueryRequest : BaseRequest {
  ChatAttendeesQueryRequest() : BaseRequest(208) {}

  Welm::CStringT m_meetingId;
  int64_t m_meetingStartTime = 0;

  uint32_t m_errorCode = 0;
  Welm::CStringT m_errorMessage;
  std::vector<ChatAttendeeItem> m_attendees;
};

struct ChatThreadItem {
  Welm::CStringT m_meetingId;
  Welm::CStringT m_noteId;
  Welm::CStringT m_sessionId;
  Welm::CStringT m_threadId;
  Welm::CStringT m_threadOwner;
  int64_t m_threadTime = 0;
  Welm::CStringT m_sessionType;
  Welm::CStringT m_sessionName;
};

/// Up to 20 threads at a time.
struct ChatThreadQueryRequest : BaseRequest {
  ChatThreadQueryRequest() : BaseRequest(211) {}

  std::vector<Welm::CStringT> m_threadIds;

  bool m_status = false;
  uint32_t m_errorCode = 0;
  Welm::CStringT m_errorMessage;
  std::vector<ChatThreadItem> m_threads;
};

struct SignalAppItem {
  Welm::CStringT m_name;
  Welm::CStringT m_id;
  Welm::CStringT m_icon;
  Welm::CStringT m_link;
  std::vector<Welm::CStringT> m_accessedBy;
  Welm::CStringT m_sdkKey;
  std::vector<Welm::CStringT> m_scopes;
  bool m_isHiddenWithoutUser = false;
};

/// The service of a meeting's apps, and the token that it knows the caller by.
struct AppsSignalService {
  Welm::CStringT m_baseUrl;
  Welm::CSensitiveStringT m_accessToken;  // the whole value of "Authorization"
};

struct AppsSignalRequest : BaseRequest {
  AppsSignalRequest() : BaseRequest(231) {}

  AppsSignalService m_service;
  std::vector<std::string> m_sdkKeys;

  std::vector<SignalAppItem> m_apps;
  Welm::CStringT m_title;
  Welm::CStringT m_summary;
};

struct AppLinkSignalRequest : BaseRequest {
  AppLinkSignalRequest() : BaseRequest(232) {}

  AppsSignalService m_service;
  Welm::CStringT m_appId;
  bool m_isReadOnly = false;

  Welm::CStringT m_link;
  Welm::CStringT m_message;
};
