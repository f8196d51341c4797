// A host that hears of all calls around the account, and a way to write down what a server got.
#pragma once

#include "crypto/core/hashes.h"
#include "launch_web_sink.h"
#include "model/user_profile.h"
#include "tests/account/accounts.h"

struct CallsHost : RecordingHost, IQuroLaunchWebSink {
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;

  static Text Name(const UserProfilePtr& profile) { return profile ? profile->GetName() : "-"; }
  static Text List(const auto& items, auto write) {
    Text text;
    for (const auto& item : items) text += (text.empty() ? "" : " ") + write(item);
    return text;
  }
  static Text List(const std::map<Text, Text>& values) {
    return List(values, [](const auto& value) { return value.first + "=" + value.second; });
  }

  void OnAccessKeyResult(int32_t code) override { Note("OnAccessKeyResult", code); }
  void OnAddBuddyByEmail(const Text&, int32_t code, const Text& jid) override {
    Note("OnAddBuddyByEmail", code, jid);
  }
  void OnDecryptQrInfo(const Text&, int32_t code, const Text& data) override {
    Note("OnDecryptQrInfo", code, data);
  }
  void OnEncyrptQrInfo(const Text&, int32_t code, const Text& data) override {
    Note("OnEncyrptQrInfo", code, data);
  }
  void OnForgotPassword(const Text&, int32_t code) override { Note("OnForgotPassword", code); }
  void OnGetAccountInfo(const Text&, int32_t code, const UserProfilePtr& profile) override {
    Note("OnGetAccountInfo", code, Name(profile));
  }
  void OnGetAdditionalContactGroup(const Text&, int32_t code,
                                   const std::vector<ContactGroupInfo_s>& groups) override {
    Note("OnGetAdditionalContactGroup", code, List(groups, [](const auto& group) {
           return group.name + ":" + std::to_string(group.groupValue2);
         }));
  }
  void OnGetCountryCode(const Text&, int32_t code,
                        const std::vector<CountryCodeRecord>& countries) override {
    Note("OnGetCountryCode", code, List(countries, [](const auto& country) {
           return country.id + country.code + country.number;
         }));
  }
  void OnGetPresPolicyFromQpns(const Text&, int32_t code, const PresPolicyInfo_s& r) override {
    Note("OnGetPresPolicyFromQpns", code, r.from, r.to, r.duration);
  }
  void OnGetQrData(const Text&, int32_t code, const std::map<Text, Text>& data) override {
    Note("OnGetQrData", code, List(data));
  }
  void OnGetUserCMRStorageInfo(const Text&, int32_t code, const CMRStorageInfo_s& r) override {
    Note("OnGetUserCMRStorageInfo", code, r.value1, r.value2, r.flag3, r.flag4);
  }
  void OnGetUserPACInfo(const Text&, int32_t code, const Text& reply) override {
    Note("OnGetUserPACInfo", code, reply);
  }
  void OnGetUserProfile(const Text&, int32_t code, const UserProfilePtr& profile) override {
    Note("OnGetUserProfile", code, Name(profile));
  }
  void OnGetUserProfileAsOptionKeys(const Text&, int32_t code,
                                    const ProfileOptionKeysInfo_s& r) override {
    const auto same = [](const Text& text) { return text; };
    Note("OnGetUserProfileAsOptionKeys", code, Name(r.profile), List(r.userIds, same),
         List(r.optionKeys, same));
    options = r;
  }
  void OnLoginResult(const LoginResult_s& r) override { Note("OnLoginResult", r.result); }
  void OnMMRefreshXmppToken(const Text&, int32_t code, const Secret& token) override {
    Note("OnMMRefreshXmppToken", code, token.Reveal());
  }
  void OnMMRevokeXmppToken(const Text&, int32_t code) override {
    Note("OnMMRevokeXmppToken", code);
  }
  void OnModifyPMI(const Text&, int32_t code, const PMIChangeInfo_s& info) override {
    Note("OnModifyPMI", code, info.meetingItem != nullptr);
  }
  void OnModifyProfileField(const Text&, int32_t code, int32_t field, const Text& value) override {
    Note("OnModifyProfileField", code, field, value);
  }
  void OnMSGSearchContacts(const Text&, int32_t code,
                           const std::vector<WebContactInfo_s>& contacts) override {
    Note("OnMSGSearchContacts", code, List(contacts, [](const auto& contact) {
           return contact.displayName + ":" + std::to_string(contact.contactValue14) +
                  (contact.phones.empty() ? Text() : "+" + contact.phones[0].phoneNumber);
         }));
  }
  void OnMSGSignCert(const Text&, int32_t code, const Text& certificate) override {
    Note("OnMSGSignCert", code, certificate);
  }
  void OnPhoneQueryContact(const Text&, int32_t code,
                           const CMobileMessagerBuddyList& buddies) override {
    MobileBuddyItem first;
    buddies.GetBuddyAt(0, first);
    Note("OnPhoneQueryContact", code, buddies.GetCount(), first.firstName);
  }
  void OnPhoneRegister(const Text&, int32_t code, int32_t number, const Text& country,
                       const Text& phone, const Secret& token, const Text& jid) override {
    Note("OnPhoneRegister", code, number, country + phone + token.Reveal() + jid);
  }
  void OnPhoneUnregister(const Text&, int32_t code) override { Note("OnPhoneUnregister", code); }
  void OnPhoneVerifyCode(const Text&, int32_t code, const Secret& token, const Text& jid) override {
    Note("OnPhoneVerifyCode", code, token.Reveal() + jid);
  }
  void OnPostQrAction(const Text&, int32_t code) override { Note("OnPostQrAction", code); }
  void OnQpnsNotifyUrl(const Text& url, int32_t code) override {
    Note("OnQpnsNotifyUrl", url, code);
  }
  void OnQueryIPLocation(const Text&, int32_t code, const IPLocationInfo_s& r) override {
    Note("OnQueryIPLocation", code, r.ip + r.country);
  }
  void OnRefreshQpnsToken(const Text&, int32_t code, const Secret& token) override {
    Note("OnRefreshQpnsToken", code, token.Reveal());
  }
  void OnReplyFlag(int32_t value) override { Note("OnReplyFlag", value); }
  void OnRequestIssue(const Text&, int32_t issue, uint32_t code) override {
    Note("OnRequestIssue", issue, code);
  }
  void OnSendActivationEmail(const Text&, int32_t code) override {
    Note("OnSendActivationEmail", code);
  }
  void OnSendPresPolicyToQpns(const Text&, int32_t code) override {
    Note("OnSendPresPolicyToQpns", code);
  }
  void OnSetPassword(const Text&, int32_t code) override { Note("OnSetPassword", code); }
  void OnSubmitNavIconList(const Text&, int32_t code, const Text& message) override {
    Note("OnSubmitNavIconList", code, message);
  }
  void OnSubscribePresenceToQpns(const Text&, int32_t code,
                                 const std::vector<PresenceInfo_s>& people) override {
    Note("OnSubscribePresenceToQpns", code, List(people, [](const PresenceInfo_s& r) {
           return r.uid + "/" + r.res + "/" + r.show + "/" + r.device + "/" + r.mobile + "/" +
                  std::to_string(r.priority) + "/" + List(r.huddle);
         }));
  }
  void OnUnregisterQpnsMobile(const Text&, int32_t code) override {
    Note("OnUnregisterQpnsMobile", code);
  }
  void OnUserUpdateProfile(const Text&, int32_t code, const UserProfilePtr& profile) override {
    Note("OnUserUpdateProfile", code, Name(profile));
  }
  void OnUserUploadPicture(const Text&, const Text& path, int32_t code,
                           const UserProfilePtr& profile) override {
    Note("OnUserUploadPicture", path.empty() ? "-" : "path", code, Name(profile));
  }
  void OnWebSessionIDChanged(const Secret& id) override {
    Note("OnWebSessionIDChanged", id.Reveal());
  }
  void OnXmppTokenProfileValues(int64_t option, int64_t option2) override {
    Note("OnXmppTokenProfileValues", option, option2);
  }

  void OnLaunchChatResult(const Text&, int32_t code, const Values& values) override {
    Note("OnLaunchChatResult", code, List(values));
  }
  void OnLaunchShareResult(const Text&, int32_t code, const Values& values) override {
    Note("OnLaunchShareResult", code, List(values));
  }

  ProfileOptionKeysInfo_s options;
};

/// Address, form or body, and the headers that belong to single calls. The version is left out.
inline std::string Written(const ReceivedRequest& request) {
  std::string text = request.target;
  const std::string type = request.Header("Content-Type");
  if (type.starts_with("application/x-protobuf")) {
    text += " " + crypto::ToHex(request.body);
  } else if (type.starts_with("application/json")) {
    text += " " + request.body;
  } else {
    for (const FormField& field : request.Fields()) {
      if (field.name != "cv") text += " " + field.name + "=" + field.value;
    }
  }
  for (const char* const name : {"user", "groupOption", "QM-SRC", "cmd"}) {
    const std::string value = request.Header(name);
    if (!value.empty()) text += " <" + std::string(name) + ": " + value + ">";
  }
  return text;
}

class Calls : public Accounts {
 protected:
  using Text = Welm::CStringT;

  Calls() {
    core.sinks.Clear();
    core.sinks.Add(&heard);
    core.launchSink = &heard;
  }

  static ScriptedReply Reply(const std::function<void(Response&)>& fill) {
    Response reply;
    reply.set_result(0);
    fill(reply);
    return {.body = reply.SerializeAsString()};
  }
  /// What the host has heard when nothing is under way any more.
  std::string Heard() {
    EXPECT_TRUE(TickUntil([&] {
      bool isRunning = false;
      core.client->VisitRunningRequests([&](auto&) { return isRunning = true; });
      return !isRunning;
    }));
    std::string text;
    for (const std::string& note : heard.TakeNotes()) text += (text.empty() ? "" : "; ") + note;
    return text;
  }

  CallsHost heard;
  Text id;
};
