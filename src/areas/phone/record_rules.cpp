// What the field list can't say about phone records.
#include <json/value.h>
#include <pbx.pb.h>

#include <algorithm>

#include "areas/phone/utc_time.h"
#include "platform/json.h"
#include "records/phone_proto.h"
#include "serialize/logged.h"
#include "serialize/record.h"

using namespace com::norvane::pbx::proto;

namespace {

using FeatureOptions = std::bitset<192>;

FeatureOptions JoinFeatureOptionsBitset(int64_t first, int64_t second, int64_t third) {
  const auto bits = [](int64_t word) { return FeatureOptions(uint64_t(word)); };
  return bits(first) | bits(second) << 64 | bits(third) << 128;
}

/// The first 64 options, the next ones, or the last.
int64_t FeatureOptionsWord(const FeatureOptions& options, size_t index) {
  return int64_t((options >> 64 * index & FeatureOptions(~uint64_t(0))).to_ullong());
}

void LogError(const char* text) {
  Welm::LogFrom(kPhoneLog, Welm::LogLevel::Error, text);
}

}  // namespace

// Text messages.

void SetMissingVersion(const PBXPhoneMessageEx& m, PBXPhoneMessageData& r) {
  if (m.has_version()) return;
  r.version = 0;
  LogError("FromProtoToData pbx web not support sms version field");
}

void ReadLastActivityTime(const SessionEngaged& m, PBXSessionEngagedData& r) {
  if (!m.has_lastactivitytime()) return;
  r.lastActivityTime = ParseUtcTimestamp(Logged("lastactivitytime", m.lastactivitytime()));
}

// Calls and voicemails.

void DropLevelWithoutExtension(const PBXVoiceMailEx&, PBXVoiceMailData& r) {
  if (!r.extensionLevel.present || !r.extensionId.present) r.extensionLevel = -1;
}

void SetMissingRecordingType(const RecordingSharedRelation&, PBXRecordingSharedRelationData& r) {
  constexpr int32_t kUsual = 2;
  if (r.recordingType.present) return;
  r.recordingType = kUsual;
  LogError("FromProtoData parse FromProtoToData none recording type");
}

// The configuration of the signed-in user.

void LogTheRest(const PBXSharedLine& m, PBXSharedLineData&) {
  if (m.has_proxyserver()) LoggedHalf("proxyserver", m.proxyserver());
  if (m.has_sipzone()) Logged("sipzone", m.sipzone());
  if (m.has_phonenumberalias()) LoggedHalf("phonenumberalias", m.phonenumberalias());
  if (m.has_isdisplaynumber()) Logged("isdisplaynumber", m.isdisplaynumber());
}

void LogTheRest(const CloudPBXEx& m, CloudPBXData&) {
  if (m.has_maincompanynumber()) LoggedHalf("maincompanynumber", m.maincompanynumber());
  if (m.has_maincompanynumberformat()) {
    LoggedHalf("maincompanynumberformat", m.maincompanynumberformat());
  }
  if (m.has_hidecallerid()) Logged("hidecallerid", m.hidecallerid());
}

/// Each belongs to a line, and one is the default.
void CompleteCallerIds(const CloudPBXEx&, CloudPBXData& r) {
  constexpr int64_t kDefault = 1, kPreferred = 2;
  std::vector<PBXNumberEx2Data>& ids = r.newCallerId;
  const bool hasPrimaryLine = r.primaryLineId.present && !r.primaryLineId.value.empty();
  for (PBXNumberEx2Data& id : ids) {
    if (id.sourceLineId.present) continue;
    id.sourceLineId = hasPrimaryLine ? r.primaryLineId.value : r.extension.value;
  }
  const auto find = [&](int64_t flag) {
    return std::ranges::find_if(
        ids, [&](const auto& id) { return id.flags.present && (id.flags.value & flag); });
  };
  if (ids.empty() || find(kDefault) != ids.end()) return;
  const auto preferred = find(kPreferred);
  auto& flags = (preferred == ids.end() ? ids.front() : *preferred).flags;
  flags = flags.value | kDefault;
}

void CompleteSharedLines(const CloudPBXEx&, CloudPBXData& r) {
  if (!r.registerServerId.present) return;
  const auto complete = [&](std::vector<PBXSharedLineData>& lines) {
    for (PBXSharedLineData& line : lines) {
      if (!line.registerServerId.present) line.registerServerId = r.registerServerId.value;
    }
  };
  for (PBXUserSharedLineData& user : r.userSharedLines) complete(user.sharedLines);
  complete(r.sharedLines);
}

void ReadFeatureOptions(const CloudPBXEx& m, CloudPBXData& r) {
  r.featureOptions =
      JoinFeatureOptionsBitset(m.featureoption(), m.featureoption2(), m.featureoption3());
  if (m.has_featureoption()) Logged("featureoption", m.featureoption());
  if (m.has_featureoption2()) Logged("featureoption2", m.featureoption2());
  if (m.has_featureoption3()) Logged("featureoption3", m.featureoption3());
}

void WriteFeatureOptions(const CloudPBXData& r, CloudPBXEx& m) {
  if (!r.featureOptions.present) return;
  m.set_featureoption(FeatureOptionsWord(r.featureOptions.value, 0));
  m.set_featureoption2(FeatureOptionsWord(r.featureOptions.value, 1));
  m.set_featureoption3(FeatureOptionsWord(r.featureOptions.value, 2));
}

// Proxy servers come in groups, and are kept one by one, the most important first. A record without
// a priority of its own belongs to the group before it.

namespace {

constexpr int32_t kOfSameGroup = -1;

void ReadGroups(const Repeated<ProxyServerIP>& groups, std::vector<PBXProxyServerIPData>& servers) {
  constexpr auto kInfo = Welm::LogLevel::Info;
  Welm::LogFrom(kPhoneLog, kInfo, "proxy server ip list, size : ", groups.size());
  for (const ProxyServerIP& group : groups) {
    Welm::LogFrom(kPhoneLog, kInfo, "priority: ", group.priority(),
                  " ip list, size : ", group.iplist_size());
    ListLog log(group.iplist_size());
    for (int i = 0; i < group.iplist_size(); ++i) {
      log.Next();
      servers.push_back({group.iplist(i), group.priority()});
      if (ListLog::Takes()) Welm::LogFrom(kPhoneLog, kInfo, "iplist ", i, ": ", group.iplist(i));
    }
  }
  std::ranges::stable_sort(
      servers, {}, [](const PBXProxyServerIPData& server) { return uint32_t(server.priority); });
}

void WriteGroups(const std::vector<PBXProxyServerIPData>& servers,
                 Repeated<ProxyServerIP>& groups) {
  constexpr auto kInfo = Welm::LogLevel::Info;
  Welm::LogFrom(kPhoneLog, kInfo, "local proxy server ip list, size : ", servers.size());
  for (const PBXProxyServerIPData& server : servers) {
    if (server.priority != kOfSameGroup || groups.empty()) {
      groups.Add()->set_priority(server.priority);
    }
    groups.rbegin()->add_iplist(Utf8(server.ip));
  }
  Welm::LogFrom(kPhoneLog, kInfo, " proto proxyserverip, size : ", groups.size());
}

}  // namespace

void ReadProxyServers(const CloudPBXEx& m, CloudPBXData& r) {
  ReadGroups(m.proxyserveriplist(), r.proxyServerIps);
  ReadGroups(m.proxyserveriplist2(), r.proxyServerIps2);
}

void WriteProxyServers(const CloudPBXData& r, CloudPBXEx& m) {
  WriteGroups(r.proxyServerIps, *m.mutable_proxyserveriplist());
  WriteGroups(r.proxyServerIps2, *m.mutable_proxyserveriplist2());
}

// The profile.

void ReadFeatureOptions(const ProfileEx& m, PBXProfileData& r) {
  if (!m.has_featureoptions()) return;
  r.featureOptions =
      JoinFeatureOptionsBitset(m.featureoptions(), m.featureoptions2(), m.featureoptions3());
  Logged("featureoptions", m.featureoptions());
  if (m.has_featureoptions2()) Logged("featureoptions2", m.featureoptions2());
  if (m.has_featureoptions3()) Logged("featureoptions3", m.featureoptions3());
}

void LogTheRest(const ProfileEx& m, PBXProfileData&) {
  int index = 0;
  ListLog log(m.filetransferallowlist_size());
  for (const std::string& kind : m.filetransferallowlist()) {
    log.Next();
    if (!ListLog::Takes()) break;
    Welm::LogFrom(kPhoneLog, Welm::LogLevel::Info, "filetransferallowlist ", index++, " : ", kind);
  }
}

void WriteFeatureOptions(const PBXProfileData& r, ProfileEx& m) {
  if (!r.featureOptions.present) return;
  m.set_featureoptions(FeatureOptionsWord(r.featureOptions.value, 0));
  m.set_featureoptions2(FeatureOptionsWord(r.featureOptions.value, 1));
  m.set_featureoptions3(FeatureOptionsWord(r.featureOptions.value, 2));
}

// What rarely changes for a user.

void SetMissingRetryInterval(const StaticProfileEx&, PBXStaticProfileData& r) {
  constexpr int32_t kUsualSeconds = 8;
  if (!r.voicemailTaskRetryIntervalSecond.present) {
    r.voicemailTaskRetryIntervalSecond = kUsualSeconds;
  }
}

/// Both, or neither.
void ReadPolicies(const StaticProfileEx& m, PBXStaticProfileData& r) {
  if (!m.has_verifyphonenumberpolicylink()) return;
  const std::string& text = m.verifyphonenumberpolicylink();
  Json::Value json;
  if (!Welm::ParseJson(Logged("verifyphonenumberpolicylink", text), json) || !json.isObject()) {
    return;
  }
  const Json::Value &privacy = json["privacyPolicy"], &terms = json["termsPolicy"];
  if (!privacy.isString() || !terms.isString()) return;
  r.privacyPolicy = privacy.asString().c_str();
  r.termsPolicy = terms.asString().c_str();
}

void WritePolicies(const PBXStaticProfileData& r, StaticProfileEx& m) {
  const auto text = [](const Optional<Welm::CStringT>& policy) {
    return policy.present ? policy.value : Welm::CStringT();
  };
  Json::Value json;
  json["privacyPolicy"] = text(r.privacyPolicy);
  json["termsPolicy"] = text(r.termsPolicy);
  m.set_verifyphonenumberpolicylink(Utf8(Welm::WriteJson(json)));
}

void ReadFeatureOptions(const StaticProfileEx& m, PBXStaticProfileData& r) {
  r.featureOptions = JoinFeatureOptionsBitset(m.featureoptions(), 0, 0);
  if (m.has_featureoptions()) Logged("featureoptions", m.featureoptions());
}

/// There is room for the first 64 only.
void WriteFeatureOptions(const PBXStaticProfileData& r, StaticProfileEx& m) {
  if (!r.featureOptions.present) return;
  m.set_featureoptions(FeatureOptionsWord(r.featureOptions.value, 0));
}

void DropEmptyCallControl(const PBXStaticProfileData&, StaticProfileEx& m) {
  if (m.callcontrol().supportpagelink().empty()) m.clear_callcontrol();
}

// Calling features.

void ReadGreetingName(const CallForwardingEx& m, PBXCallForwardingData& r) {
  if (!m.has_greetingname()) return;
  r.greeting = {};
  r.greeting.Fill().name = Logged("greetingname", m.greetingname()).c_str();
}

/// A member's members are shown, and nothing below them.
void CutNestedMembers(const PBXBargeMonitorWhisperMemberEx&, PBXBargeMonitorWhisperMemberData& r) {
  for (PBXBargeMonitorWhisperMemberData& member : r.members) {
    member.action = {};
    member.members.clear();
  }
}

void LogTheRest(const PBXUserSlgMemberEx& m, PBXUserSlgMemberData&) {
  if (m.has_slgmemberid()) Logged("slgmemberid", m.slgmemberid());
}
