// A meeting as the client sees it. Replies fill it; host and module read and change it, and send it
// back to the servers.
#pragma once

#include <optional>

#include "httprequest/web_addresses.h"
#include "model/meeting_layout.h"
#include "records/meeting_item_proto.h"

class CNVMeetingItem final : public MeetingItemAccessors {
 public:
  using Text = Welm::CStringT;
  using MeetingProto = com::norvane::webapp::proto::MeetingProto;
  using IWebAddresses = NV_webservice::httprequest::IWebAddresses;

  /// The hub knows the web server of join links. It may be null, and else must outlive the item.
  explicit CNVMeetingItem(IWebAddresses* hub = nullptr) : m_hub(hub) {}

  /// False only with `checkComplete`, for a meeting that nobody could join.
  bool ReadFromProto(const MeetingProto& meeting, bool checkComplete = false);
  /// Servers that schedule a meeting make its invitations anew, so they needn't get the old ones.
  void WriteToProto(MeetingProto& meeting, bool skipInvitationTexts);

  // Its number, its links and its time: join_url.cpp.

  void SetId(const Text& id) override { this->id = id, encodedIdCache.clear(); }
  const Text& GetEncodedId() override;
  int64_t GetEffectiveMeetingNumber() const override {
    return IsMeetingField29Bit27() ? meetingField59 : meetingNumber;
  }
  Text GetFormattedMeetingNumber() const override;
  const Text& GetJoinUrl() override;
  Text GetJoinUrlWithoutPassword() override;
  Text GetJoinUrlWithPasswordNote(Text& label) override;
  void SetDuration(uint32_t minutes) override;
  int32_t IsStartTimeToday() const override;
  int64_t GetAdjustedStartTime() const override;

  // Who takes part, and from where.

  void AddAttendee(const Text& displayName, const Text& email, const Text& userId,
                   const Text& picUrl) override {
    attendees.push_back({displayName, email, userId, picUrl});
  }
  void ClearAttendees() { attendees.clear(); }
  int32_t GetAttendeeCount() const override { return int32_t(attendees.size()); }
  int32_t GetAttendeeAt(uint32_t index, Text& displayName, Text& email, Text& userId,
                        Text& picUrl) const override;
  int32_t GetMaxAttendee() const override;
  int32_t IsMandatoryCheckCountry(const Text& country) const override;
  void SetCalloutcountry(const std::vector<CountryCodeRecord>& countries) override;
  void GetFilteredCallincountry(std::vector<CountryCodeRecord>& countries) const override;

  // Values that are found by a key: meeting_options.cpp.

  const Text& GetOutlookEventLink() override;
  const Text& GetCalendarServiceType() override;
  void SetSupportGuestsCanSeeOthers(int32_t on) override;
  int32_t GetSupportGuestsCanSeeOthers() const override;
  Text GetMeetingOptionValue(const Text& key) const override;
  int32_t GetOps1FeatureValue() const override { return GetFeatureControlValue("ops1"); }
  int32_t GetFeatureControlValue(const Text& name) const override;
  int32_t SetMeetingField220Option(const Text& key, const Text& value) override;
  int32_t FindConsentNotice(int64_t type, ReminderDisclaimerRecord& notice) const override;
  MeetingQueryPrivilegeRecord FindMeetingQueryPrivilegeSetting(uint8_t kind) const override;
  const PresenterWallpaperRecord* FindPresenterLayoutWallpaper(const Text& id) const override;
  const std::vector<PresenterWallpaperRecord>& GetPresenterLayoutWallpapersOfKind(
      int32_t kind) override {
    return presenterLayoutWallpapersOfKind[kind];
  }
  int32_t GetPresenterLayoutWallpaperCountOfKind(int32_t kind) override {
    return int32_t(presenterLayoutWallpapersOfKind[kind].size());
  }
  const PresenterWallpaperRecord* GetPresenterLayoutWallpaperOfKindAt(int32_t kind,
                                                                      uint32_t index) override;
  const PresenterWallpaperRecord* FindPresenterLayoutWallpaperOfKind(int32_t kind,
                                                                     const Text& id) override;

  // Choices that are kept in bits, and tests of several values at once.

  void SetMeetingField189Choice(int32_t choice) override;
  int32_t GetMeetingField189Choice() const override;
  void SetMeetingField190Choice(int32_t choice) override;
  int32_t GetMeetingField190Choice() const override;
  void SetMeetingField223Bit9(int32_t on) override;
  void SetMeetingField29Bit8Clear(int32_t on) override;
  int32_t IsMeetingField29Bit8Clear() const override;
  void SetMeetingField42Two(int32_t on) override { meetingField42 = on ? 2 : 0; }
  int32_t IsMeetingField42One() const override { return meetingField42 == 1; }
  int32_t IsMeetingField109Three() const override { return meetingField109 == 3; }
  int32_t IsMeetingField42TwoOrField109Three() const override {
    return meetingField42 == 2 || IsMeetingField109Three();
  }
  int32_t IsMeetingField42TwoAndField109Zero() const override {
    return meetingField42 == 2 && meetingField109 == 0;
  }
  int32_t IsMeetingField150Bit8ByWord() const override { return IsMeetingField150Bit8(); }
  int32_t IsMeetingField150Bit3Clear() const override { return !(meetingField150 >> 3 & 1); }
  int32_t IsMeetingField150Bit45AndBit7() const override {
    return (meetingField150 >> 45 & 1) && IsMeetingField150Bit7();
  }
  int32_t IsMeetingField29Bit42Effective() const override {
    return !IsMeetingField42TwoOrField109Three() && (meetingField29 >> 42 & 1);
  }
  int32_t IsMeetingField29Bit22Or14() const override {
    return (meetingField29 >> 22 & 1) || IsMeetingField29Bit14();
  }
  int32_t IsMeetingField29Bit23Or14() const override {
    return (meetingField29 >> 23 & 1) || IsMeetingField29Bit14();
  }
  int32_t IsMeetingField29Bit59Or60() const override { return (meetingField29 >> 59 & 3) != 0; }
  int32_t IsMeetingField229Bit60() const override {
    return IsMeetingField229Bit8() && (meetingField229 >> 60 & 1);
  }
  int32_t IsChannelIdSetAndNotMeetingField190Bit12() const override {
    return !channelId.empty() && !IsMeetingField190Bit12();
  }
  int32_t HasPingServerAndToken() const override { return !pingServer.empty() && !token.empty(); }

  // Members that are handed out or set in a way of their own.

  quro_data::INVMeetingLayout* GetMeetingcustomvideolayout() override {
    return m_layout ? &*m_layout : nullptr;
  }
  int64_t GetMeetingField29Word() const override { return meetingField29; }
  int32_t GetMeetingField102PlusOne() const override;
  int32_t GetMeetingField104() const override;
  int32_t GetInprogressMeetingIdCount() const override {
    return int32_t(inprogressMeetingId.size());
  }
  Text GetInprogressMeetingIdAt(uint32_t index) const override {
    return index < inprogressMeetingId.size() ? Text(inprogressMeetingId[index]) : Text();
  }
  void ClearInprogressMeetingId() override { inprogressMeetingId.clear(); }
  /// False, and nothing changes, when there is no range.
  int32_t GetP2pPortRange(int32_t& first, int32_t& second) const override;
  void MarkLocalFlag() override { localFlag = 1; }
  void SetLocalBool(int32_t on) override { localBool = on != 0; }
  const Text& GetJmak() const override { return joinmeetingaccesstoken.jmak; }
  void SetJmak(const Text& jmak) override { joinmeetingaccesstoken.jmak = jmak; }
  void SetQappsField7(int32_t value) override { qappsproto.qappsField7 = value; }
  void SetQappsPresent(int32_t value) override { qappsproto.present = value; }
  void SetQappsField16(int32_t value) override;
  void SetLocalStringWithValue(const Text& text, int32_t value) override {
    localStringWithValueText = text;
    localStringWithValueNumber = value;
  }

 private:
  IWebAddresses* m_hub;
  std::optional<CNVMeetingLayout> m_layout;
};
