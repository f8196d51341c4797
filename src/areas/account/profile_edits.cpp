#include "areas/account/account_calls.h"

#include <response.pb.h>

#include "areas/account/account.h"
#include "client_data.h"
#include "model/reply_models.h"
#include "platform/stores.h"

using com::norvane::webapp::proto::Response;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

enum Type : int32_t {
  kPersonalMeeting = 100,
  kOtherEdit = 210,
  kCountryEdit = 211,
  kVanityEdit = 212,
  kPasswordEdit = 213,
};

// The personal meeting.

void TellPersonalMeeting(const ClassicReply& r) {
  PMIChangeInfo_s info;
  info.meetingItem = MakeItem(r.hub, r.message);
  r.hub.sinks.Notify(&Sink::OnModifyPMI, r.id, r.code, info);
}

// The profile's fields.

Text ValueOf(const ClassicReply& r) {
  const Response& reply = r.message;
  if (r.code != 0) return reply.errormessage();
  switch (r.request.m_type) {
    case kCountryEdit:
      return reply.profile().defaultcallintollcountry();
    case kVanityEdit:
      return reply.profile().vanityurl();
    case kPasswordEdit:
      return reply.qurotoken();
    default:
      return {};
  }
}

void TellEdit(const ClassicReply& r) {
  r.hub.sinks.Notify(&Sink::OnModifyProfileField, r.id, r.code, r.request.m_type - kOtherEdit,
                     ValueOf(r));
}

constexpr const char* kEditLabel = "NVWS::RDFModifyCountryCode";
constexpr Conduct kEditConduct{.unreadable = Notice::Before, .isSentAgain = true};
constexpr ClassicRow kCalls[] = {
    {kPersonalMeeting,
     "NVWS::RDFModifyPMI",
     {.unreadable = Notice::Before, .refused = Notice::Before, .isSentAgain = true},
     TellPersonalMeeting,
     &Response::has_meeting},
    {kOtherEdit, kEditLabel, kEditConduct, TellEdit},
    {kCountryEdit, kEditLabel, kEditConduct, TellEdit},
    {kVanityEdit, kEditLabel, kEditConduct, TellEdit},
    {kPasswordEdit, kEditLabel, kEditConduct, TellEdit},
};

Draft Edit(HubCore& hub, const char* path, int32_t type) {
  auto* const account = Welm::GetQuroAppPropDataApi<IAccountStore>();
  Draft draft = AskWebServer(hub, path, type);
  draft.Param("userId", account ? account->GetUserId() : Text());
  return draft;
}

}  // namespace

void AccountCalls::ServeProfileEdits() {
  AddCalls(m_hub, kCalls);
}

/// Numbers beyond the signed range travel as negative ones.
bool AccountCalls::ModifyPMI(uint64_t oldPMI, uint64_t newPMI, Text& requestId) {
  return Submit(m_hub, requestId,
                AskWebServer(m_hub, "conf/change_pmi", kPersonalMeeting)
                    .RefuseIf(newPMI == 0 || newPMI == UINT64_MAX)
                    .Param("old_pmi", int64_t(oldPMI))
                    .Param("new_pmi", int64_t(newPMI)));
}

bool AccountCalls::ModifyCountryCode(const Text& country, Text& requestId) {
  return Submit(
      m_hub, requestId,
      Edit(m_hub, "profile/editcic", kCountryEdit).Needs(country).Param("callInCountry", country));
}

bool AccountCalls::ModifyVanityURL(const Text& name, Text& requestId) {
  return Submit(m_hub, requestId,
                Edit(m_hub, "profile/editpvu", kVanityEdit).Needs(name).Param("vanityName", name));
}

bool AccountCalls::ModifyPassword(const Secret& oldPassword, const Secret& newPassword,
                                  Text& requestId) {
  return Submit(m_hub, requestId,
                Edit(m_hub, "profile/editpwd", kPasswordEdit)
                    .Needs(oldPassword)
                    .Needs(newPassword)
                    .Param("oldPassword", oldPassword)
                    .Param("newPassword", newPassword));
}
