// Profiles and cards of contacts.
#include "areas/chat/contacts/contact_item.h"
#include "platform/numbers.h"

namespace NV_webservice {

Text WriteJids(const std::vector<Text>& jids) {
  Json::Value body;
  Json::Value& list = body["userJids"] = Json::arrayValue;
  for (const Text& jid : jids) list.append(jid);
  return ToBody(body);
}

Text Write(const UCS_RequestBuddiesByJids& r) {
  return WriteJids(r.jids);
}

void Read(UCS_RequestBuddiesByJids& r, const ChatReply& reply) {
  Take(reply.json, {{"result", r.result}, {"abnormalUsers", r.abnormalUsers}});
  ReadUcsContactItems(reply.json, "diffUsers", r.contacts);
}

Text Write(const UCS_RequestAADContactProfile& r) {
  return ToBody(Welm::ObjectOf({{"userJid", r.userJid}, {"phoneNumber", r.phoneNumber}}));
}

// Cards.

Text ReadOrganization(const Json::Value& names) {
  std::vector<Text> read;
  Welm::ReadJson(names, read);
  Text organization;
  for (const Text& name : read) organization += name + ";";
  return organization;
}

/// As the host keeps them. Empty when there is no more than an extension.
Text ReadPhoneNumbers(const Json::Value& json) {
  const Json::Value &extension = Member(json, "pbxNumber"), &direct = Member(json, "directNumber"),
                    &company = Member(json, "companyNumber");
  const bool hasDirect = direct.isArray() && !direct.empty();
  if (!hasDirect && !company.isString()) return {};
  Json::Value numbers;
  if (!extension.isNull()) numbers["ext"] = extension.isInt() ? extension.asString() : "0";
  if (!direct.isNull()) numbers["dn"] = hasDirect ? direct : Json::Value(Json::arrayValue);
  if (!company.isNull()) numbers["cn"] = company.isString() ? company.asString() : "";
  return ToBody(numbers);
}

Text ReadExtras(const Json::Value& json) {
  Text timeZone, about, link, pronunciation;
  Take(json, {{"timezoneId", timeZone},
              {"aboutMe", about},
              {"linkedInUrl", link},
              {"namePronunciation", pronunciation}});
  Json::Value extras;
  extras["timezoneid"] = timeZone;  // hosts know it by this name
  extras["aboutMe"] = about;
  extras["linkedInUrl"] = link;
  extras["namePronunciation"] = pronunciation;
  return ToBody(extras);
}

void ReadAdditionalNumbers(const Json::Value& list, UcsContactCard& r) {
  for (const Json::Value& element : ListOf(list)) {
    Text label, code, number;
    Take(element, {{"label", label}, {"code", code}, {"number", number}});
    if (number.empty() && code.empty()) continue;
    r.additionalNumberLabels.push_back(label);
    r.additionalNumberCodes.push_back(code);
    r.additionalNumbers.push_back(number);
  }
}

void ReadTexts(const Json::Value& json, UcsContactCard& r) {
  Take(json, {{"userId", r.userId},
              {"jid", r.jid},
              {"email", r.email},
              {"phoneNumber", r.phoneNumber},
              {"sipPhone", r.sipPhone},
              {"firstName", r.firstName},
              {"lastName", r.lastName},
              {"nickName", r.nickName},
              {"pictureUrl", r.pictureUrl},
              {"cmd", r.command},
              {"status", r.status},
              {"companyName", r.companyName},
              {"jobTitle", r.jobTitle},
              {"location", r.location},
              {"department", r.department},
              {"pronoun", r.pronoun},
              {"countryCode", r.countryCode},
              {"workPhone", r.workPhone},
              {"managerUserId", r.managerUserId}});
  Take(Member(json, "signature"), {{"text", r.signatureText},
                                   {"option", r.signatureOption},
                                   {"begin", r.signatureBegin},
                                   {"end", r.signatureEnd},
                                   {"duration", r.signatureDuration}});
}

void ReadJson(const Json::Value& json, UcsContactCard& r) {
  ReadTexts(json, r);
  bool isAudited = false;
  Text workLocation;
  Take(json, {{"audit", r.audit},
              {"audit", isAudited},
              {"auditTime", r.auditTime},
              {"workLocation", workLocation}});
  if (isAudited) r.audit = 1;
  Welm::ReadNumber(workLocation, r.workLocation);
  const Json::Value& userType = Member(json, "userType");
  if (userType.isInt()) r.userType = userType.asString();
  r.organization = ReadOrganization(Member(json, "organization"));
  r.phoneNumbers = ReadPhoneNumbers(json);
  r.profileExtras = ReadExtras(json);
  ReadAdditionalNumbers(Member(json, "additionalNumbers"), r);
}

Text Write(const UCS_SwitchVcardTrafficToUCS& r) {
  return WriteJids(r.jids);
}

void Read(UCS_SwitchVcardTrafficToUCS& r, const ChatReply& reply) {
  Take(reply.json, {{"result", r.result},
                    {"vcardUsers", r.cards},
                    {"unknownUsers", r.unknownUsers},
                    {"hiddenUsers", r.hiddenUsers},
                    {"inactiveUsers", r.inactiveUsers},
                    {"invisibleUsers", r.invisibleUsers}});
}

constexpr ChatRow kProfileRows[] = {
    Row<UCS_RequestAADContactProfile>("/rcs/api/v1/aad/client/profile"),
    Row<UCS_RequestBuddiesByJids>("/api/v1/ucs/contact/batch/profile/jids"),
    Row<UCS_SwitchVcardTrafficToUCS>("/api/v1/ucs/contact/vcard/batch"),
};
const std::span<const ChatRow> g_profileRequests = kProfileRows;

}  // namespace NV_webservice
