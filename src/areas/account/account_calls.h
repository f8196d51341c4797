// Calls about accounts that need nothing but the hub. Each group has a file of its own, where the
// functions stand with the rows that read their replies.
#pragma once

#include "account/abuse_report.h"
#include "account/account_info.h"
#include "account/buddy_invitation.h"
#include "account/certificate_request.h"
#include "account/chat_tokens.h"
#include "account/contact_search.h"
#include "account/country_codes.h"
#include "account/location_and_storage.h"
#include "account/navigation.h"
#include "account/phone_binding.h"
#include "account/picture.h"
#include "account/presence.h"
#include "account/profile_edits.h"
#include "account/qr_codes.h"
#include "account/user_api.h"
#include "account/web_launch.h"
#include "core/hub_core.h"

class AccountCalls : public virtual IAccountInfo,
                     public virtual IProfileEdits,
                     public virtual IPicture,
                     public virtual IContactSearch,
                     public virtual IBuddyInvitation,
                     public virtual IChatTokens,
                     public virtual IPresence,
                     public virtual IPhoneBinding,
                     public virtual ICountryCodes,
                     public virtual ILocationAndStorage,
                     public virtual ICertificateRequest,
                     public virtual IQrCodes,
                     public virtual INavigation,
                     public virtual IQuroActionLaunchWebAPI,
                     public virtual IAbuseReport,
                     public virtual IUserApi {
 public:
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;

  explicit AccountCalls(HubCore& hub);

  // account_info.cpp
  bool GetAccountInfo(Text& requestId) override;
  bool GetCountryCode(Text& requestId) override;
  bool QueryIPLocation(Text& requestId) override;
  bool GetUserCMRStorageInfo(Text& requestId) override;

  // profile_edits.cpp
  bool ModifyPMI(uint64_t oldPMI, uint64_t newPMI, Text& requestId) override;
  bool ModifyCountryCode(const Text& country, Text& requestId) override;
  bool ModifyVanityURL(const Text& name, Text& requestId) override;
  bool ModifyPassword(const Secret& oldPassword, const Secret& newPassword,
                      Text& requestId) override;

  // picture.cpp
  bool UserUploadPicture(const Text& path, Text& requestId) override;
  bool UserUpdateProfile(const Text& firstName, const Text& lastName, const Text& displayName,
                         const Text& source, Text& requestId) override;
  bool UpdateMmzRegion(const Text& region, Text& requestId) override;

  // contact_search.cpp
  bool MSGSearchContacts(const Text& email, const Text& key, const Text& contactType,
                         Text& requestId) override {
    return AccountCalls::MSGSearchContactsEx(
        {.email = email, .key = key, .contactType = contactType}, requestId);
  }
  bool MSGSearchContactsEx(const ContactSearchParams_s& params, Text& requestId) override;
  bool GetAdditionalContactGroup(Text& requestId) override;

  // buddy_invitation.cpp
  bool AddBuddyByEmail(const Text& email, Text& requestId) override;
  bool GetUserPACInfo(Text& requestId) override;

  // chat_tokens.cpp
  bool RefreshQpnsToken(const Secret& token, Text& requestId) override;
  bool MM_RefreshXmppToken(const Secret& token, Text& requestId) override;
  bool MM_RevokeXmppToken(const Secret& token, Text& requestId) override;
  bool UnregisterQpnsMobile(const Text& server, const Text& resource, const Text& user,
                            Text& requestId) override;

  // presence.cpp
  bool SubscribePresenceToQpns(const PresenceSubscribeParams_s& params, const Text& server,
                               const Text& resource, const Text& jid) override;
  bool SendPresPolicyToQpns(const PresPolicy_s& policy, const Text& server, const Text& resource,
                            const Text& jid, Text& requestId) override;
  bool GetPresPolicyFromQpns(const Text& server, const Text& resource, const Text& jid,
                             Text& requestId) override;

  // phone_binding.cpp
  bool PhoneRegister(const Text& phoneNumber, const Text& countryCode, const Text& deviceId,
                     const Text& captchaCode, Text& requestId) override;
  bool PhoneVerifyCode(const Text& phoneNumber, const Text& deviceId, const Text& smsCode,
                       Text& requestId) override;
  bool PhoneUnregister(const Text& phoneNumber, const Text& deviceId, Text& requestId) override;
  bool PhoneQueryContact(const std::vector<Text>& phoneNumbers, const Text& ownNumber,
                         const Text& deviceId, Text& requestId) override;

  // certificate_request.cpp
  int MSGSignCert(const Text& request, Text& requestId) override;

  // qr_codes.cpp
  int GetQrData(const Text& t, const Text& ein, Text& requestId) override;
  int PostQrAction(const Text& t, const Text& ein, Text& requestId) override;
  int EncyrptQrInfo(const Text& type, const Text& oriInfo, Text& requestId) override;
  int DecryptQrInfo(const Text& type, const Text& encInfo, Text& requestId) override;

  // navigation.cpp
  int SubmitNavIconList(const Text& icons, int32_t reset) override;

  // web_launch.cpp
  bool BuildWebLaunchUrl(const Text& prefix, const Text& urlTemplate, Text& nonce,
                         Text& url) override;
  bool LaunchChatOnWeb(const Text& server, const Text& nonce) override;
  bool LaunchShareOnWeb(const Text& server, const Text& nonce) override;

  // abuse_report.cpp
  int SubmitTNSReport(const Text& reporterEmail, const Text& reporterName) override;

  // user_api.cpp
  Text GetUserAPIServerURL(int32_t alternate) override {
    return m_hub.context.GetUserAPIServerURL(alternate);
  }
  Text GetUserAPIServerURL2() override { return m_hub.context.GetUserAPIServerURL2(); }
  void SetCookies(const Text& cookies) override;
  Text GetCookieString() override { return m_hub.context.GetCookieString(); }
  void SetUserSessionFlag(int32_t flag) override;

 private:
  void ServeAccountInfo();
  void ServeProfileEdits();
  void ServePicture();
  void ServeContactSearch();
  void ServeBuddyInvitation();
  void ServeChatTokens();
  void ServePresence();
  void ServePhoneBinding();
  void ServeCertificateRequest();
  void ServeQrCodes();
  void ServeNavigation();
  void ServeWebLaunch();
  void ServeAbuseReport();

  HubCore& m_hub;
};
