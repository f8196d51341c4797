#include "calls/poll_answers.h"

#include "areas/calls/calls.h"
#include "areas/calls/json_reply.h"
#include "platform/json.h"
#include "requests/business_call.h"
#include "requests/draft.h"

using NV_webservice::httprequest::kEmitterRequest;

void ReadJson(const Json::Value& json, PollOptionResult_s& r) {
  Welm::Take(json, {{"optionId", r.optionId},
                    {"option", r.option},
                    {"optionOrder", r.optionOrder},
                    {"result", r.result},
                    {"answer", r.answer},
                    {"userIds", r.userIds}});
}

namespace {

struct PollAnswers final : BusinessCall<qAssignBOBasedOnPollingRequestEntity> {
  using BusinessCall::BusinessCall;

  RequestPtr ConstructRequest(bool& commonHeaders) override {
    commonHeaders = true;
    const Welm::CStringT server = m_context.GetWebServerURL();
    return Get(m_context, server, "client/rest/poll/result", kEmitterRequest)
        .Segment(AsGiven(m_record.m_firstId))
        .Segment(AsGiven(m_record.m_secondId))
        .Query("tk", AsGiven(m_context.ForServer(server, m_record.m_tk)))
        .Query("utk", AsGiven(m_context.ForServer(server, m_record.m_utk)))
        .Query("questionType", m_record.m_questionType)
        .Query("questionOrder", m_record.m_questionOrder)
        .NoCommonHeaders()
        .Finish();
  }
  EmitterResult OnRequestSucceeded(CHttpRequest& request) override {
    Reply reply(request, false);
    if (reply.Body().empty()) return EmitterResult::Done;
    if (const Json::Value* const json = ReadJsonObject(reply, m_record)) {
      Welm::Take(*json, {{"status", m_record.m_status},
                         {"errorCode", m_record.m_errorCode},
                         {"errorMessage", m_record.m_errorMessage},
                         {"result", m_record.m_results}});
      m_record.m_success = 1;
    }
    return EmitterResult::Done;
  }
};

}  // namespace

void ServePollAnswers(HubCore& core) {
  Serve<PollAnswers>(core, 50009);
}
