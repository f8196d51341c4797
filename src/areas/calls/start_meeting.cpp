// Starting a meeting now: for a user, and through the lightweight SDK.
#include <response.pb.h>

#include "areas/calls/calls.h"
#include "areas/calls/meeting_bridge.h"
#include "areas/calls/meeting_reply.h"
#include "crypto/encodings.h"
#include "model/factory.h"
#include "platform/machine.h"
#include "platform/settings.h"
#include "requests/shared_parts.h"

using namespace NV_webservice::httprequest;

namespace {

Draft ToStart(CNVWebServiceContext& context, const char* path, quro_data::INVMeetingItem* item) {
  constexpr int32_t kStart = 5;
  std::string meeting;
  Draft draft = Post(context, context.GetWebServerURL(kStart), path, kEmitterRequest);
  draft.RefuseIf(!SerializeMeetingItem(item, meeting)).Body(meeting, kProtobuf).VersionQuery();
  const Welm::CStringT device = context.GetClientGUID();
  if (!device.empty()) draft.Query("deviceId", Escaped(device));
  return draft;
}

/// A server may want a second client id before it starts anything.
template <class Call>
class StartCall : public Call {
 public:
  using Call::Call;
  using typename Call::CHttpRequest;
  using typename Call::EmitterResult;
  using typename Call::Response;

  EmitterResult HandleResponse(CHttpRequest& request, const Response& reply) final {
    const MeetingReply r{this->m_core, request, reply, this->m_record};
    this->TakeReply(r, "Start");
    if (reply.result() != r.kClientId2Wanted) {
      ReadStart(r);
    } else if (SendWithClientId2(this->m_core, request)) {
      return EmitterResult::SentAgain;
    } else {
      this->m_record.m_resultCode = r.kNoClientId2;
    }
    return EmitterResult::Done;
  }

 private:
  virtual void ReadStart(const MeetingReply& r) = 0;
};

class StartMeeting final
    : public StartCall<ReportedMeetingCall<qStartInstanceMeetingRequestEntity>> {
 public:
  StartMeeting(HubCore& core, std::shared_ptr<Record> record)
      : StartCall(core, std::move(record), "start_instance_meeting") {}

  RequestPtr ConstructRequest(bool& commonHeaders) override {
    constexpr int kDataGroupPolicy = 23;
    commonHeaders = true;
    m_context.m_fallbackDomain.clear();
    auto& r = m_record;
    if (!r.m_meetingItem) return nullptr;
    r.m_meetingItem->SetMeetingField190Bit21(r.m_itemOptionBit != 0);
    Draft draft = ToStart(m_context, "conf/i", r.m_meetingItem.get());
    draft.HeaderIfSet("QM-CFM-OPTION", r.m_cfmOption)
        .HeaderIfSet("QM-WEB-TOKEN", r.m_webToken)
        .HeaderIfSet("QM-DPG", Welm::QueryStringPolicyValueFromMemory(kDataGroupPolicy))
        .HeaderIfSet("QM-UNIFIED-TRACKING-ID", r.m_unifiedTrackingId)
        .HeaderIfSet("QM-IM-SESSION-ID", r.m_imSessionId)
        .Header("QM-IM-SYNC", r.m_imSync ? "1" : "0")
        .With(&CNVWebServiceContext::AddOriginHeader)
        .With(&CNVWebServiceContext::AddClientID2Header)
        .HeaderIfSet("QM-WEBVIEW", Welm::GetWebViewVersion())
        .HeaderIfSet("QM-IP-FOR-QC", r.m_ipForQc)
        .HeaderIfSet("QM-QDM-TOKEN", r.m_qdmToken);
    return Finish(draft, r.m_meetingTrackId, r.m_startedMeeting);
  }

 private:
  void ReadStart(const MeetingReply& r) override {
    r.ReadOptions();
    r.ReadPlaces();
    TakeServerTime(r.reply);
    r.TellFlag();
    ReportReply(m_diagnostics, r);
    m_record.m_startedMeeting = r.ReadMeeting();
    r.TellSettings();
  }
};

class StartLiteMeeting final
    : public StartCall<MeetingCall<qStartInstanceMeeting4LiteSDKRequestEntity>> {
 public:
  using StartCall::StartCall;

  RequestPtr ConstructRequest(bool& commonHeaders) override {
    commonHeaders = true;
    auto* const storage = FindInMeetingBridge<IQMMeetingBridgeMemStorage>();
    const auto& source = m_record.m_startSource;
    const MeetingItemPtr item = storage && source ? source->GetMeetingItem() : nullptr;
    if (!item) return nullptr;
    Welm::CSensitiveStringT token;
    storage->GetValue(IQMMeetingBridgeMemStorage::kLiteToken, token);
    Draft draft = ToStart(m_context, "conf/lsdk", item.get());
    draft.HeaderLine("qlk: Bearer " + crypto::UrlEscape(token.View()))
        .With(&CNVWebServiceContext::AddClientID2Header);
    return Finish(draft, source->GetMeetingTrackId(), m_record.m_startedMeeting);
  }

 private:
  void ReadStart(const MeetingReply& r) override {
    r.StoreCustomKey(&IQMMeetingBridgeExport::IsReadyForStart);
    r.ReadOptions();
    r.ReadPlaces();
    r.TellFlag();
    m_record.m_startedMeeting = r.ReadMeeting();
  }
};

}  // namespace

void ServeMeetingStarts(HubCore& core) {
  Serve<StartMeeting>(core, 50015);
  Serve<StartLiteMeeting>(core, 50017);
}
