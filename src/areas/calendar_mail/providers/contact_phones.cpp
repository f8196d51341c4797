#include "areas/calendar_mail/providers/contact_phones.h"

namespace {

/// By their ContactPhoneType. Longer names come before those that they contain.
constexpr std::string_view kNames[] = {
    "#unknow",          "#GoogleVoice", "AssistantPhone", "Callback",    "OtherFax",
    "OtherTelephone",   "RadioPhone",   "Telex",          "TtyTddPhone", "Pager",
    "HomeFax",          "BusinessFax",  "Other",          "MobilePhone", "BusinessPhone",
    "CompanyMainPhone", "HomePhone",
};

}  // namespace

int32_t GetPhoneTypeOfName(std::string_view name) {
  for (int32_t type = kGoogleVoice; type <= kHomePhone; ++type) {
    if (name.find(kNames[type]) != name.npos) return type;
  }
  return kUnknownPhone;
}

Welm::CStringT GetPhoneNameOfType(int32_t type) {
  return type >= kMobilePhone && type <= kHomePhone ? Welm::CStringT(kNames[type])
                                                    : Welm::CStringT();
}
