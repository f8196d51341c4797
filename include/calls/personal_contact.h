// People whom a user knows, and his company's directory doesn't.
#pragma once

#include "callbackable_entity.h"

struct PersonalContact {
  Welm::CStringT id;
  Welm::CStringT name;
  Welm::CStringT accountId;
  Welm::CStringT userId;
  Welm::CStringT groupId;
  Welm::CStringT groupName;
  Welm::CStringT email;
  Welm::CStringT officePhoneNumber;
  Welm::CStringT homePhoneNumber;
  Welm::CStringT mobile;
  Welm::CStringT fax;
  Welm::CStringT phoneNumber;
  Welm::CStringT company;
  int32_t createTime = 0;
  int32_t modifyTime = 0;
};

struct qPersonalContactRequestEntity : NV_webservice::CallbackableEntity {
  enum Action : int32_t { kAdd, kUpdate, kDelete };
  qPersonalContactRequestEntity() { m_entityType = 50023; }

  /// To add somebody takes a name, to update both, to delete an id.
  int32_t m_action = kAdd;
  Welm::CStringT m_id;
  Welm::CStringT m_name;
  Welm::CStringT m_email;
  Welm::CStringT m_officePhoneNum;
  Welm::CStringT m_homePhoneNum;
  Welm::CStringT m_mobile;
  Welm::CStringT m_fax;
  Welm::CStringT m_phoneNum;
  Welm::CStringT m_company;

  bool m_status = false;
  int32_t m_errorCode = 0;
  Welm::CStringT m_errorMessage;
  bool m_resultFlag = false;
  int32_t m_actionEcho = 0;  // the Action that was asked for
  PersonalContact m_contact;
};
