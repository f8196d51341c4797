// What one process hands to another to start or join a meeting. Reading adds to what is there: an
// absent value stays, lists grow.
#pragma once

#include <mutex>
#include <optional>

#include "httprequest/web_addresses.h"
#include "model/user_profile.h"
#include "records/launch_parameters_proto.h"

namespace NV_webservice {

/// Where the module keeps its own values among those that hosts add to launch parameters.
constexpr char kLaunchSection[] = "lcp.record.section.pt";

class CQuroLaunchConfParameter final : public LaunchParameterAccessors {
 public:
  using Text = Welm::CStringT;

  /// The hub knows the web server of join links. It may be null, and else must outlive this.
  explicit CQuroLaunchConfParameter(httprequest::IWebAddresses* hub) : m_hub(hub) {}

  // As bytes, as Base64, and as Base64 of compressed bytes. False: there is nothing to read or to
  // write; `text` then stays as it was.

  bool ParseFromBuffer(const std::string& bytes) override;
  bool SerializeToBuffer(std::string& bytes) const override;
  bool FreeBuffer(std::string) const override { return true; }
  bool ParseFromBase64(const Text& text) override;
  bool SerializeToBase64(Text& text) const override;
  bool ParseFromCompressedBase64(const Text& text) override;
  bool SerializeToCompressedBase64(Text& text) const override;

  // The meeting, and when its data were fetched.

  quro_data::INVMeetingItem* GetMeetingItem() const override { return m_item.get(); }
  void SetMeetingItem(std::shared_ptr<quro_data::INVMeetingItem> item) override;
  Welm::Time GetMeetingItemTime() const override { return m_itemTime; }
  void SetMeetingItemTime(Welm::Time time) override { m_itemTime = time; }
  bool IsMeetingItemStale() const override;
  MarketingNotice GetMarketingNotice(int32_t postMeeting) const override;

  // The user: launch_profile.cpp.

  void FillFromUserProfile(const INVUserProfile* profile) override;
  /// Keeps only what a meeting needs to know of him.
  void SetUserProfile(const INVUserProfile* profile) override;
  INVUserProfile* GetUserProfile() const override { return m_profile ? &*m_profile : nullptr; }

  // Flags that share one number. A flag is told as its bit, but the single ones as 1.

  int32_t GetFlag0() const override { return IsFlag(0); }
  void SetFlag0(int32_t on) override { SetFlag(0, on); }
  int32_t GetFlags1And2(int32_t& second) const override;
  void SetFlags1And2(int32_t first, int32_t second) override;
  int32_t GetFlag3() const override { return IsFlag(3); }
  void SetFlag3(int32_t on) override { SetFlag(3, on); }
  int32_t GetFlag4() const override { return IsFlag(4); }
  void SetFlag4(int32_t on) override { SetFlag(4, on); }
  int32_t GetFlag5() const override { return IsFlag(5); }
  void SetFlag5(int32_t on) override { SetFlag(5, on); }
  int32_t GetFlag6() const override { return IsFlag(6); }
  void SetFlag6(int32_t on) override { SetFlag(6, on); }

  void ClearBreakoutInfo() override;
  void SetDirectJoinParamsFromWeb(const Text& params, int32_t flag) override {
    directJoinParamsFromWeb = params;
    directJoinParamsFlag = flag;
  }

  // Proxies by the host to which they lead. Any thread.

  std::map<Text, std::vector<ProxyServerEntry>> GetProxyServerMap() const override;
  /// They take the place of all others.
  bool SetProxyServers(const Text& host, const std::vector<ProxyServerEntry>& servers) override;
  bool HasProxyServers(const Text& host) const override;

  // Further values by key and section.

  void SetRecordValue(const Text& key, const Text& value, const Text& section) override;
  bool GetRecordValue(const Text& key, Text& value, const Text& section) const override;
  bool FindRecordValue(const Text& key, Text& value, const Text& section) const override {
    return GetRecordValue(key, value, section);
  }
  bool RemoveRecordValue(const Text& key, const Text& section) override;

 private:
  using LaunchConfParameter = com::norvane::webapp::proto::LaunchConfParameter;

  void ReadFromProto(const LaunchConfParameter& message);
  /// False for a meeting that is none of the module's.
  bool WriteToProto(LaunchConfParameter& message) const;
  int32_t IsFlag(int bit) const { return flags >> bit & 1; }
  void SetFlag(int bit, int32_t on);

  httprequest::IWebAddresses* const m_hub;
  std::shared_ptr<quro_data::INVMeetingItem> m_item;
  Welm::Time m_itemTime;
  mutable std::optional<CNVUserProfile> m_profile;  // hosts change it through what they get

  mutable std::mutex m_mutex;  // guards the proxies
  std::map<Text, std::vector<ProxyServerEntry>> m_proxyServers;
};

}  // namespace NV_webservice
