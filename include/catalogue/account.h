// The signed-in user's own things: birthday, avatar, tokens, and what has happened to him.
#pragma once

#include "base_request.h"
#include "records/catalogue.h"
#include "records/profile_data.h"
#include "records/room_info.h"

/// Loads any URL into a file. A path alone is one of the web server.
struct DownloadUrlRequest : BaseRequest {
  DownloadUrlRequest() : BaseRequest(10) {}

  Welm::CStringT m_url;
  Welm::CStringT m_localPath;
  bool m_addsCommonHeaders = false;
};

/// What has happened to a user in a period, as the service words it.
struct PullRequest : BaseRequest {
  using BaseRequest::BaseRequest;

  Welm::CStringT m_serverUrl;
  Welm::CStringT m_user;
  int64_t m_from = 0;
  int64_t m_to = 0;
  int64_t m_limit = 0;

  Welm::CStringT m_reply;
};

struct NotificationPullRequest : PullRequest {
  NotificationPullRequest() : PullRequest(75) {}

  bool m_ascending = false;
};

struct EventPullRequest : PullRequest {
  EventPullRequest() : PullRequest(76) {}
};

/// The profile behind a chat address.
struct ProfileByJidRequest : BaseRequest {
  ProfileByJidRequest() : BaseRequest(2) {}

  Welm::CStringT m_jid;

  UserProfileData m_profile;
  PhoneNumberData m_phone;
};

struct ManagerByJidRequest : BaseRequest {
  ManagerByJidRequest() : BaseRequest(40) {}

  Welm::CStringT m_jid;

  Welm::CStringT m_managerJid;
  Welm::CStringT m_managerName;
};

struct UserBirthdayRequest : BaseRequest {
  UserBirthdayRequest() : BaseRequest(205) {}

  Welm::CStringT m_birthday;
};

/// Whether a company's own address exists, and how its users sign in.
struct CheckVanityUrlRequest : BaseRequest {
  CheckVanityUrlRequest() : BaseRequest(210) {}

  Welm::CStringT m_vanityUrl;

  bool m_matches = false;
  int32_t m_loginOptions = 0;  // the server's own number
};

struct HumanAvatarRequest : BaseRequest {
  using BaseRequest::BaseRequest;

  HumanAvatarPersonalData m_avatar;
};
struct SaveHumanAvatarRequest : HumanAvatarRequest {
  SaveHumanAvatarRequest() : HumanAvatarRequest(244) {}
};
struct DeleteHumanAvatarRequest : HumanAvatarRequest {
  DeleteHumanAvatarRequest() : HumanAvatarRequest(245) {}
};
struct UpdateHumanAvatarRequest : HumanAvatarRequest {
  UpdateHumanAvatarRequest() : HumanAvatarRequest(246) {}
};

struct IssuePermissionForClientRequest : BaseRequest {
  IssuePermissionForClientRequest() : BaseRequest(247) {}

  PermissionTokenData m_permission;
};
