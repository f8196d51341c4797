#include "calls/assistant_settings.h"

#include "areas/calls/calls.h"
#include "platform/json.h"
#include "requests/business_call.h"
#include "requests/draft.h"

using NV_webservice::httprequest::kEmitterRequest;

namespace {

struct AssistantSettings final : BusinessCall<qUpdateQuroAssistantRequestEntity> {
  using BusinessCall::BusinessCall;

  RequestPtr ConstructRequest(bool& commonHeaders) override {
    commonHeaders = true;
    Json::Value features;
    for (const auto& [kind, isOn] : m_record.m_features) {
      Json::Value& feature = features.append({});
      if (kind == Record::kInMeetings) feature["featureId"] = "quroAssistantForMeeting";
      if (kind == Record::kOnPhone) feature["featureId"] = "quroAssistantForPhone";
      feature["featureLevel"] = "user";
      feature["value"] = isOn;
    }
    return Post(m_context, "profile/websetting/save", kEmitterRequest)
        .Version()
        .Param("content", Welm::CStringT(Welm::WriteJson(features)))
        .NoCommonHeaders()
        .Finish();
  }
  int32_t GetPendingMode(const CHttpRequest&) const override { return kNoSessionCheck; }
  EmitterResult OnRequestSucceeded(CHttpRequest&) override {
    return EmitterResult::DoneWithoutCallback;
  }
};

}  // namespace

void ServeAssistantSettings(HubCore& core) {
  Serve<AssistantSettings>(core, 50005);
}
