#include "requests/release_notes.h"

#include "areas/calls/calls.h"
#include "requests/business_call.h"

using NV_webservice::httprequest::kEmitterRequest;

namespace {

struct ReleaseNotesCall final : BusinessCall<qReleaseNoteRequestEntity> {
  using BusinessCall::BusinessCall;

  RequestPtr ConstructRequest(bool&) override {
    const Text server =
        m_record.m_baseUrl.empty() ? m_context.GetWebServerURL() : m_record.m_baseUrl;
    Draft draft = Post(m_context, server, "releasenotes", kEmitterRequest);
    AddUpdatePolicy(m_core, draft, m_record.m_manual != 0);
    return draft.Finish();
  }
  EmitterResult HandleResponse(CHttpRequest&, const Response& reply) override {
    m_record.m_success = ReadReleaseNotes(m_core, reply, m_record);
    return EmitterResult::Done;
  }
};

}  // namespace

void ServeReleaseNotes(HubCore& core) {
  Serve<ReleaseNotesCall>(core, 50004);
}
