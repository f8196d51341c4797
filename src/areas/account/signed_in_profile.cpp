#include "areas/account/signed_in_profile.h"

#include <response.pb.h>

#include "areas/account/sign_in_data.h"
#include "core/constants.h"

using com::norvane::webapp::proto::Response;

namespace {

void ReadTexts(const Response& reply, CNVUserProfile& profile) {
  profile.quroToken = reply.qurotoken();
  profile.recommendSubject = reply.recommendsubject();
  profile.recommendBody = reply.recommendbody();
  profile.ssoLogoutUrl = reply.ssologouturl();
  profile.jid = reply.jid();
  profile.xmppToken = reply.xmpptoken();
  profile.countryCode = reply.phone().countrycode();
  profile.SetNosToken(reply.nostoken());
  profile.SetOptions(reply.options());
  profile.SetPhoneNumber(reply.phone().phonenumber());
  profile.SetOldPhoneJID(reply.oldphonejid());
}

void ReadServices(const Response& reply, CNVUserProfile& profile) {
  const auto& domains = reply.serverdomain();
  const Welm::CStringT directory = domains.rostrelurl();
  profile.SetKivlaneUrl(directory.empty() ? g_DirectoryHost.Url() : directory);
  profile.SetProfilecardUrl(domains.profilecardurl());
  profile.SetQhsDomain(domains.qhsdomain());
}

void ReadCountries(const Response& reply, CNVUserProfile& profile) {
  const auto& meeting = reply.meeting();
  profile.meetingField53Flag = meeting.int32value53() == 1;
  profile.meetingField116Flag = meeting.int64value116() & 1;
  profile.ReadCalloutCountriesFromProto(meeting);
  profile.ReadCallinCountriesFromProto(meeting);
  if (reply.has_availabledialincountry()) {
    AvailableDialinCountryRecord countries;
    FromProtoToData(reply.availabledialincountry(), countries);
    profile.SetAvailabledialincountry(countries);
  }
  if (reply.has_maximumdialincountry()) {
    ApplyHostMaximumDialinCountry(reply.maximumdialincountry(), profile.GetMaximumdialincountry());
  }
  profile.SetLoginResponseField51(reply.int64value51());
}

}  // namespace

std::shared_ptr<CNVUserProfile> MakeSignedInProfile(const Response& reply) {
  auto profile = MakeProfile(reply);
  if (!profile) return nullptr;
  ReadTexts(reply, *profile);
  ReadServices(reply, *profile);
  ReadCountries(reply, *profile);
  return profile;
}
