#include "calls/client_logs.h"

#include "areas/calls/calls.h"
#include "platform/deployment.h"
#include "requests/business_call.h"
#include "requests/log_files.h"

using NV_webservice::httprequest::kEmitterRequest;

namespace {

struct ClientLogs final : BusinessCall<qSendClientLogRequestEntity> {
  using BusinessCall::BusinessCall;

  RequestPtr ConstructRequest(bool& commonHeaders) override {
    commonHeaders = true;
    Draft draft = ToLogFiles(m_context, m_record.m_logKind, kEmitterRequest);
    if (m_record.m_logKind == "crashdump") {
      AddCrashMail(draft, m_record.m_body)
          .Needs(Welm::DeploymentText("log_upload", "crash_mailbox"));
    }
    for (const Text& path : m_record.m_filePaths) draft.UploadFile(path);
    return draft.NeverGiveUp().NoCommonHeaders().Finish();
  }
  EmitterResult OnRequestSucceeded(CHttpRequest&) override {
    m_record.m_success = 1;
    return EmitterResult::Done;
  }
  EmitterResult HandleResponse(CHttpRequest& request, const Response&) override {
    return OnRequestSucceeded(request);
  }
  void OnRequestCanceled(CHttpRequest*) override { m_record.m_success = 0; }
};

}  // namespace

void ServeClientLogs(HubCore& core) {
  Serve<ClientLogs>(core, 50022);
}
