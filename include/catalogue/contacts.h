// The user's own contacts, searches for others, and what he has agreed to.
#pragma once

#include <map>

#include "base_request.h"
#include "records/catalogue.h"
#include "records/contacts.h"

struct SetPrivacyStatusRequest : BaseRequest {
  SetPrivacyStatusRequest() : BaseRequest(50) {}

  Welm::CStringT m_deviceId;
  Welm::CStringT m_userName;  // empty: the host's
};

struct JoinCnMeetingPrivacyRequest : BaseRequest {
  JoinCnMeetingPrivacyRequest() : BaseRequest(54) {}

  Welm::CStringT m_deviceId;
  Welm::CStringT m_meetingNumber;
  Welm::CStringT m_userName;  // empty: the host's
};

struct SaveUserDisclaimerRequest : BaseRequest {
  SaveUserDisclaimerRequest() : BaseRequest(55) {}

  enum Feature : int32_t {
    kLogin,
    kJoinMeeting,
    kRemoteControl,
    kRecordingAsHost,
    kRecordingAsAttendee
  };

  Welm::CStringT m_deviceId;
  Welm::CStringT m_userName;  // empty: the host's
  Welm::CStringT m_meetingNumber;
  Welm::CStringT m_meetingId;
  int32_t m_feature = kLogin;
  int32_t m_status = 0;  // the server's own number
};

/// Adds a contact. When an id is given, only the phone number of that one changes.
struct PersonalContactRequest : BaseRequest {
  PersonalContactRequest() : BaseRequest(77) {}

  Welm::CStringT m_contactId;
  Welm::CStringT m_name;
  Welm::CStringT m_email;
  Welm::CStringT m_company;
  Welm::CStringT m_phoneType;
  Welm::CStringT m_phoneNumber;

  bool m_status = false;
  int32_t m_errorCode = 0;
  Welm::CStringT m_errorMessage;
  bool m_hasSucceeded = false;
  std::map<Welm::CStringT, Welm::CStringT> m_contact;  // its "jid", "groupId" and "groupName"
};

/// People of whom something is known exactly, such as their addresses.
struct BatchSearchContactsRequest : BaseRequest {
  BatchSearchContactsRequest() : BaseRequest(80) {}

  Welm::CStringT m_conditions;
  Welm::CStringT m_conditionType;
  Welm::CStringT m_contactTypes;
  Welm::CStringT m_productName;
  int64_t m_options = 0;  // the server's own number

  std::vector<WebContactInfo_s> m_contacts;
};

/// People whose name, address or number contains the key.
struct WebContactSearchRequest : BaseRequest {
  WebContactSearchRequest() : BaseRequest(84) {}

  Welm::CStringT m_key;
  Welm::CStringT m_contactType;
  bool m_jmt = false;
  bool m_isExternal = false;
  Welm::CStringT m_productName;

  std::vector<WebContactInfo_s> m_contacts;
};

struct QHContactSearchRequest : BaseRequest {
  QHContactSearchRequest() : BaseRequest(81) {}

  Welm::CStringT m_searchKey;
  Welm::CStringT m_productName;

  std::vector<QHContactItem> m_contacts;
};

/// The rooms that a user is in, as JSON.
struct SpotsUserInfoRequest : BaseRequest {
  SpotsUserInfoRequest() : BaseRequest(82) {}

  Welm::CStringT m_serverUrl;
  Welm::CStringT m_user;
  Welm::CStringT m_level;

  Welm::CStringT m_reply;
};

struct MarketNoticeBannerRequest : BaseRequest {
  MarketNoticeBannerRequest() : BaseRequest(222) {}

  Welm::CStringT m_countryCode;

  MarketingBannerData m_banner;
};

struct MarketNoticeBannerCloseRequest : BaseRequest {
  MarketNoticeBannerCloseRequest() : BaseRequest(223) {}

  Welm::CStringT m_noticeId;
  Welm::CStringT m_noticeType;
};

struct MarketNoticeDialogRequest : BaseRequest {
  MarketNoticeDialogRequest() : BaseRequest(225) {}

  Welm::CStringT m_countryCode;
  Welm::CStringT m_dialogType;

  MarketingDialogData m_dialog;
};
