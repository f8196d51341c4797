#include "areas/account/account_calls.h"

#include <response.pb.h>

#include "areas/account/account.h"
#include "platform/json.h"
#include "platform/log.h"
#include "records/account_proto.h"
#include "records/contacts_proto.h"
#include "requests/contact_search.h"
#include "serialize/record.h"

using com::norvane::webapp::proto::Response;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

constexpr int32_t kSearch = 85, kGroups = 420;

Text WriteTracking(const ContactSearchParams_s& p) {
  Json::Value tracking;
  if (!p.clientEventId.empty()) tracking["clientEventId"] = p.clientEventId;
  if (!p.clientSessionId.empty()) tracking["clientSessionId"] = p.clientSessionId;
  return Welm::WriteJson(tracking);
}

RequestPtr CreateSearchContactsRequest(HubCore& hub, const ContactSearchParams_s& p) {
  return AskAccountServer(hub, "im/contact/query", kSearch)
      .RefuseIf(p.email.empty() && p.key.empty() && p.phoneNumber.empty())
      .RefuseIf(IsTooShortOrLong(hub.context, p.key))
      .RefuseIf(IsTooShortOrLong(hub.context, p.phoneNumber))
      .Param(p.email.empty() ? "key" : "email", p.email.empty() ? p.key : p.email)
      .Param("contactType", p.contactType)
      .Param("jmt", p.jmt ? "true" : "")
      .Param("phoneNumber", p.phoneNumber)
      .Param("externalFlag", p.externalFlag ? "true" : "")
      .Param("clientTrackingParams", WriteTracking(p))
      .Finish();
}

void ParseSearchContactsResponse(const Response& reply, std::vector<WebContactInfo_s>& contacts) {
  if (!reply.has_contacts()) return;
  Append(reply.contacts().contacts(), contacts);
  Welm::Log(Welm::LogLevel::Info,
            "[ParseSearchContactsResponse] readed contact count: ", contacts.size(),
            " result:", reply.result());
}

/// The log tells why there is no answer.
void LogFailure(const ClassicReply& r, const char* handler) {
  if (r.isReadable) return;
  const auto log = [handler](const auto&... pieces) {
    Welm::Log(Welm::LogLevel::Info, "[CNVWebService::RequestDoneFor_", handler, "] ", pieces...);
  };
  if (r.code == ResultCode::kNoReply) return log("Over time.");
  if (r.code != ResultCode::kUnreadable) return log("return code is: ", r.request.GetHttpStatus());
  log("returned is not a validate response PB result:", r.code);
}

void TellContacts(const ClassicReply& r) {
  LogFailure(r, "MSGSearchContacts");
  std::vector<WebContactInfo_s> contacts;
  ParseSearchContactsResponse(r.message, contacts);
  r.hub.sinks.Notify(&Sink::OnMSGSearchContacts, r.id, r.code, contacts);
}

void TellGroups(const ClassicReply& r) {
  LogFailure(r, "GetAdditionalContactGroup");
  std::vector<ContactGroupInfo_s> groups;
  Append(r.message.contactgroups(), groups);
  r.hub.sinks.Notify(&Sink::OnGetAdditionalContactGroup, r.id, r.code, groups);
}

constexpr Conduct kSearchConduct{
    .badStatus = Notice::After, .unreadable = Notice::After, .isSentAgain = true};
constexpr ClassicRow kCalls[] = {
    {kSearch, "NVWS::RDF_MSGSearchContacts", kSearchConduct, TellContacts},
    {kGroups, "NVWS::RDF_GetAdditionalContactGroup", kSearchConduct, TellGroups},
};

}  // namespace

void AccountCalls::ServeContactSearch() {
  AddCalls(m_hub, kCalls);
}

bool AccountCalls::MSGSearchContactsEx(const ContactSearchParams_s& params, Text& requestId) {
  return Submit(m_hub, requestId, CreateSearchContactsRequest(m_hub, params));
}

bool AccountCalls::GetAdditionalContactGroup(Text& requestId) {
  return Submit(
      m_hub, requestId,
      AskAccountServer(m_hub, "im/contact/contactGroup", kGroups).Header("groupOption", "3"));
}
