#include "areas/account/account_calls.h"

#include <request.pb.h>
#include <response.pb.h>

#include "areas/account/account.h"
#include "records/phone_contacts_proto.h"
#include "serialize/record.h"

using Secret = Welm::CSensitiveStringT;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

enum Type : int32_t { kRegistration = 46, kVerification = 47, kRemoval = 48, kContacts = 49 };

/// Without a phone, there is no token for it either.
void TellRegistration(const ClassicReply& r) {
  const bool hasPhone = r.message.has_phone();
  const auto& phone = r.message.phone();
  r.hub.sinks.Notify(&Sink::OnPhoneRegister, r.id, r.code, phone.int32value3(),
                     Text(phone.countrycode()), Text(phone.phonenumber()),
                     hasPhone ? Secret(r.message.xmpptoken()) : Secret(),
                     hasPhone ? Text(r.message.jid()) : Text());
}

void TellVerification(const ClassicReply& r) {
  r.hub.sinks.Notify(&Sink::OnPhoneVerifyCode, r.id, r.code, Secret(r.message.xmpptoken()),
                     Text(r.message.jid()));
}

void TellContacts(const ClassicReply& r) {
  std::vector<MobileBuddyItem> buddies;
  Append(r.message.phonecontacts().photocontacts(), buddies);
  r.hub.sinks.Notify(&Sink::OnPhoneQueryContact, r.id, r.code,
                     CMobileMessagerBuddyList(std::move(buddies)));
}

constexpr ClassicRow kCalls[] = {
    {kRegistration, "NVWS::RDFPhoneRegister", kUsual, TellRegistration},
    {kVerification, "QWS::RDFPhoneVerifyCode", kUsual, TellVerification},
    {kRemoval, "QWS::RDFPhoneUnregister", kUsual, TellCode<&Sink::OnPhoneUnregister>},
    {kContacts, "QWS::RDFPhoneQueryContact", kUsual, TellContacts},
};

Draft AskAboutPhone(HubCore& hub, const char* path, int32_t type, const Text& phoneNumber,
                    const Text& deviceId) {
  Draft draft = AskWebServer(hub, path, type);
  draft.Needs(phoneNumber)
      .Needs(deviceId)
      .Param("phoneNumber", phoneNumber)
      .Param("deviceId", deviceId);
  return draft;
}

}  // namespace

void AccountCalls::ServePhoneBinding() {
  AddCalls(m_hub, kCalls);
}

bool AccountCalls::PhoneRegister(const Text& phoneNumber, const Text& countryCode,
                                 const Text& deviceId, const Text& captchaCode, Text& requestId) {
  return Submit(m_hub, requestId,
                AskAboutPhone(m_hub, "phone/bind_v3", kRegistration, phoneNumber, deviceId)
                    .Param("countryCode", countryCode)
                    .Param("captchaCode", captchaCode));
}

bool AccountCalls::PhoneVerifyCode(const Text& phoneNumber, const Text& deviceId,
                                   const Text& smsCode, Text& requestId) {
  return Submit(m_hub, requestId,
                AskAboutPhone(m_hub, "phone/verify_v3", kVerification, phoneNumber, deviceId)
                    .Needs(smsCode)
                    .Carries(smsCode)
                    .Param("authCode", smsCode));
}

bool AccountCalls::PhoneUnregister(const Text& phoneNumber, const Text& deviceId, Text& requestId) {
  return Submit(m_hub, requestId,
                AskAboutPhone(m_hub, "phone/unbind_v3", kRemoval, phoneNumber, deviceId));
}

bool AccountCalls::PhoneQueryContact(const std::vector<Text>& phoneNumbers, const Text& ownNumber,
                                     const Text& deviceId, Text& requestId) {
  com::norvane::webapp::proto::Request body;
  auto& contacts = *body.mutable_phonecontacts();
  for (const Text& number : phoneNumbers) {
    if (!number.empty()) contacts.add_phonenumber(Utf8(number));
  }
  return Submit(m_hub, requestId,
                Post(m_hub.context, "phone/query_v3", kContacts)
                    .RefuseIf(phoneNumbers.empty())
                    .VersionQuery()
                    .Query("phoneNumber", Escaped(ownNumber))
                    .Query("deviceId", Escaped(deviceId))
                    .Proto(body));
}
