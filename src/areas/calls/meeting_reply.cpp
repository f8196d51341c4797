#include "areas/calls/meeting_reply.h"

#include <response.pb.h>

#include "areas/calls/meeting_bridge.h"
#include "httprequest/own_domains.h"
#include "httprequest/transfer_log.h"
#include "model/options.h"
#include "model/reply_models.h"
#include "model/user_profile.h"
#include "records/meeting_calls_proto.h"
#include "requests/shared_parts.h"

void MeetingReply::NoteEnd(const char* what) const {
  constexpr int32_t kMeeting = 2;
  hub.events.Add(kMeeting, Welm::CStringT(" RequestDoneFor") + what + "Meeting; URL:" +
                               NV_webservice::httprequest::MaskURL(request.GetURL()) +
                               ";RequestID:" + request.GetRequestID() +
                               ";OverTime:0;Status:" + std::to_string(request.GetHttpStatus()));
}

void MeetingReply::ReadOptions() const {
  ReadMeetingOptions(reply, {.showPrivacyWindow = outcome.m_showPrivacyWindow,
                             .twName = outcome.m_twName,
                             .privacyUrl = outcome.m_privacyDocumentUrl,
                             .privacyUrlForRealName = outcome.m_privacyDocumentForRealNameUrl,
                             .termsUrl = outcome.m_tocDocumentUrl,
                             .minimumVersion = outcome.m_minimumVersion,
                             .webClientJoinUrl = outcome.m_webClientJoinUrl,
                             .externalUrl = outcome.m_externalUrl,
                             .resetPasswordUrl = outcome.m_resetPasswordUrl,
                             .policyContent = outcome.m_policyContent,
                             .brandingDomain = outcome.m_brandingDomain});
  outcome.m_serverOptions.clear();  // of a reply that has asked for the client's id
  for (const auto& option : reply.keyvaloptions63()) {
    if (!option.has_key() || !option.has_val() || !option.has_int32value3()) continue;
    outcome.m_serverOptions.push_back({option.val(), option.key(), option.int32value3() == 1});
  }
  outcome.m_requestText = request.m_requestTag;
}

void MeetingReply::ReadPlaces() const {
  FromProtoToData(reply, static_cast<MeetingOutcomeData&>(outcome));
  // Links of the product's own sites only.
  if (!NV_webservice::httprequest::IsOwnDomainURL(outcome.m_errorLink)) outcome.m_errorLink.clear();
}

void MeetingReply::TellFlag() const {
  if (reply.int32value8()) hub.sinks.Notify(&INVWebServiceSink::OnReplyFlag, 1);
}

MeetingItemPtr MeetingReply::ReadMeeting() const {
  if (!reply.has_meeting()) return nullptr;
  ServerDomainInfo domains;
  hub.ApplyServerDomainFromResponse(&request, reply, 1, domains);
  MeetingItemPtr item = ReadItem(hub, reply.meeting());
  if (reply.result() == kOtherServer) {
    if (!request.GetTrackingID().empty()) hub.context.m_fallbackDomain = request.GetTrackingID();
    return item;
  }
  if (reply.has_clientversion()) hub.latestVersion = reply.clientversion();
  MeetingPlace::Read(reply, outcome);
  outcome.m_tlsVersion = request.GetTLSVersion();
  outcome.m_profile = MakeProfile(reply);
  return item;
}

void MeetingReply::TellSettings() const {
  const bool isElsewhere = reply.result() == kOtherServer;
  if (!reply.has_meeting() || isElsewhere || !hub.context.Trusts(request)) return;
  for (HubService* const service : hub.services) service->ServerSettings(reply, true);
}

void MeetingReply::StoreCustomKey(bool (IQMMeetingBridgeExport::*isReady)()) const {
  auto* const meetings = FindInMeetingBridge<IQMMeetingBridgeExport>();
  auto* const storage = FindInMeetingBridge<IQMMeetingBridgeMemStorage>();
  if (!meetings || !storage || !(meetings->*isReady)()) return;
  const std::string* const key = FindOption(reply.meeting().options130(), "video_sdk_custom_skey");
  storage->SetValue(IQMMeetingBridgeMemStorage::kCustomKey, key ? *key : std::string(), 0, 0);
}

void ReportReply(const MeetingDiagnostics& diagnostics, const MeetingReply& r) {
  diagnostics.ReportEnd(&r.request, r.reply.meeting().id(), r.reply.meeting().meetingnumber());
}
