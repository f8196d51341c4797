// The signed-in user's profile and settings. Replies fill it; host and module read and change it.
#pragma once

#include "records/user_profile_proto.h"

namespace com::norvane::webapp::proto {
class BandwidthLimitationList;
class MeetingProto;
}  // namespace com::norvane::webapp::proto

class CNVUserProfile final : public UserProfileAccessors {
 public:
  using Text = Welm::CStringT;
  using UserProfile = com::norvane::webapp::proto::UserProfile;
  using MeetingProto = com::norvane::webapp::proto::MeetingProto;

  CNVUserProfile();

  /// What the message doesn't say stays as it was; its lists take the place of older ones.
  void ReadFromProto(const UserProfile& profile);
  void WriteToProto(UserProfile& profile) const;

  /// Some replies carry the user's countries in a meeting. Both lists grow.
  void ReadCalloutCountriesFromProto(const MeetingProto& meeting);
  void ReadCallinCountriesFromProto(const MeetingProto& meeting);

  // What replies carry beside the profile, and no operation sets.
  using UserProfileMembers::countryCode;
  using UserProfileMembers::jid;
  using UserProfileMembers::meetingField116Flag;
  using UserProfileMembers::meetingField53Flag;
  using UserProfileMembers::quroToken;
  using UserProfileMembers::recommendBody;
  using UserProfileMembers::recommendSubject;
  using UserProfileMembers::ruleBits;
  using UserProfileMembers::ssoLogoutUrl;
  using UserProfileMembers::xmppToken;

  // The whole profile as a text. False for what is no profile; then nothing changes.

  bool WriteToBase64(Text& text) const override;
  bool ReadFromBase64(const Text& text) override;
  void LoadOtherUserFromBase64(const Text& text) override;
  bool WriteBandwidthlimitlistToBase64(Text& text) const override;
  bool ReadBandwidthlimitlistFromBase64(const Text& text) override;
  void ParseNametag(const Text& bytes) override;
  Text SerializeNametag() const override { return nametag; }

  // Operations that do more than read or set a member.

  int32_t GetNormalizedProfileField7() const override;
  int32_t GetSSOEnforce() const override { return ssoEnforce; }
  int32_t GetFixedZero() const override { return 0; }
  MaximumDialinCountryRecord& GetMaximumdialincountry() override { return maximumdialincountry; }
  const std::vector<TSPAccountRecord>& GetTSPAccounts() const override { return tspAccounts; }
  const Text& GetProfilecardUrl() const override {
    return profilecardUrl.empty() ? profilecardDefaultUrl : profilecardUrl;
  }
  Text FindKeyValOption(const Text& key) const override;
  void GetQsak(Text& value, int64_t& time) const override { value = qsak, time = qsakt; }
  void GetEak(Text& value, int64_t& time) const override { value = eak, time = eakt; }
  void SetMessengeroptions(const MessengerOptionsRecord& options) override {
    if (options.present) messengeroptions = options;
  }
  void SetQappsprotoField18(int64_t value) override { qappsproto.qappsField18 = value; }
  void SetQappsprotoField7AndField18(int32_t field7, int64_t field18) override {
    qappsproto.qappsField7 = field7;
    qappsproto.qappsField18 = field18;
  }
  void SetQappsprotoPresent(int32_t value) override { qappsproto.present = value; }

  // The messenger's option bits, counted over all words.

  bool HasAnyMessengerOptionBits() const override;
  bool IsMessengerOptionBit9() const override { return IsMessengerOptionBit(9); }
  bool IsMessengerOptionBit28() const override { return IsMessengerOptionBit(28); }
  bool IsMessengerOptionBit44() const override { return IsMessengerOptionBit(44); }
  bool IsMessengerOptionBit49() const override { return IsMessengerOptionBit(49); }
  bool IsMessengerOptionBit50() const override { return IsMessengerOptionBit(50); }
  bool IsMessengerOptionBit51() const override { return IsMessengerOptionBit(51); }
  bool IsMessengerOptionBit59() const override { return IsMessengerOptionBit(59); }
  bool IsMessengerOptionBit76() const override { return IsMessengerOptionBit(76); }
  bool IsMessengerOptionBit81() const override { return IsMessengerOptionBit(81); }
  bool IsMessengerOptionBit95() const override { return IsMessengerOptionBit(95); }
  bool IsMessengerOptionBit102() const override { return IsMessengerOptionBit(102); }
  bool IsMessengerOptionBit109() const override { return IsMessengerOptionBit(109); }
  bool IsMessengerOptionBit110() const override { return IsMessengerOptionBit(110); }
  bool IsMessengerOptionBit111() const override { return IsMessengerOptionBit(111); }
  bool IsMessengerOptionBit112() const override { return IsMessengerOptionBit(112); }

 private:
  bool IsMessengerOptionBit(size_t bit) const;
  void LogWhatWasRead(bool hasKeyService) const;
};
