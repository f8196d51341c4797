#include "areas/account/sign_in_data.h"

#include <response.pb.h>

#include <algorithm>

#include "records/sign_in_proto.h"

namespace proto = com::norvane::webapp::proto;
using Text = Welm::CStringT;

namespace {

using Texts = std::vector<Text>;

/// The parts that aren't empty.
Texts Split(const Text& list, char separator) {
  Texts parts;
  Text part;
  for (int next = list.Tokenize(separator, 0, part); next;
       next = list.Tokenize(separator, next, part)) {
    if (!part.empty()) parts.push_back(part);
  }
  return parts;
}

Text Trimmed(Text text) {
  text.TrimLeft();
  text.TrimRight();
  return text;
}

/// False for a text that isn't "key:list".
bool SplitEntry(const Text& entry, Text& key, Text& list) {
  const size_t colon = entry.find(':');
  if (colon == entry.npos) return false;
  key = Trimmed(entry.substr(0, colon));
  list = entry.substr(colon + 1);
  return true;
}

template <class Entries>
void ReadRegions(const Entries& entries, std::vector<std::pair<Text, Texts>>& regions) {
  regions.clear();
  Text key, list;
  for (const Text entry : entries) {
    if (!SplitEntry(entry, key, list)) continue;
    Texts countries = Split(list, ',');
    std::ranges::transform(countries, countries.begin(), Trimmed);
    regions.emplace_back(key, std::move(countries));
  }
}

}  // namespace

void ApplyHostMaximumDialinCountry(const proto::HostMaximumDialinCountry& message,
                                   MaximumDialinCountryRecord& r) {
  r.countries.assign(message.countries().begin(), message.countries().end());
  ReadRegions(message.pstndcwithcountries(), r.pstnDcWithCountries);
  ReadRegions(message.pstndcwithcountriesv2(), r.pstnDcWithCountriesV2);

  Text key, list;
  for (const Text entry : message.pstncountrywithdcs()) {
    if (!SplitEntry(entry, key, list)) continue;
    std::vector<Texts> groups;
    for (const Text& group : Split(list, ',')) groups.push_back(Split(Trimmed(group), '&'));
    r.pstnCountryWithDCs.try_emplace(key, key, std::move(groups));
  }
}

void ReadHostCountries(const proto::AlternativeHost& message, AltHostInfo_s& r) {
  for (const std::string& region : message.uncheckeddc()) {
    const size_t colon = region.find(':');
    if (colon == region.npos) continue;
    r.pairList.emplace_back(region.substr(0, colon), region.substr(colon + 1));
  }
  if (message.has_maximumdialincountry()) {
    ApplyHostMaximumDialinCountry(message.maximumdialincountry(), r.maxDialinCountries);
  }
}

/// A key without a value stands there, too.
void ReadFrenloParams(const proto::FrenloAuthInfo& message, FrenloAuthData& r) {
  for (const auto& option : message.keyvaloptions()) {
    if (option.has_key()) r.params[option.key()] = option.val();
  }
}

void SortHosts(std::vector<AltHostInfo_s>& hosts) {
  const auto name = [](const AltHostInfo_s& host) {
    Text key = Trimmed(host.firstName + " " + host.lastName + " " + host.email);
    Welm::welm_astr_lwr(key);
    return key;
  };
  std::ranges::sort(hosts, {}, name);
}

void ReadHosts(const proto::Response& reply, LoginResultData& r) {
  SortHosts(r.altHosts);
  for (const auto& region : reply.colocationregions()) {
    r.colocationRegions.emplace_back(region.region(), region.vip());
  }
}

void TellConnection(HubCore& hub, const Completions::CHttpRequest& request,
                    const proto::Response& reply) {
  constexpr int32_t kPlatform = 2;
  FrenloAuthInfo info;
  if (reply.result() == 0 && reply.has_frenloauthinfo()) {
    FromProtoToData(reply.frenloauthinfo(), info.data);
  }
  // A refusal says nothing about it.
  if (reply.result() == 0 && hub.context.Trusts(request)) hub.linkHostURL = info.data.connectUrl;
  // Copied, since a sink may sign the user out.
  hub.sinks.Notify(&INVWebServiceSink::OnUserInfoRecordChanged, Welm::CStringT(hub.user.id),
                   kPlatform, info);
}
