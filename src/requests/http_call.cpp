#include "requests/http_call.h"

#include "qNet/url_request_client.h"
#include "requests/business_call.h"

namespace {

constexpr int32_t kHttpCall = 50013;

class HttpCallEmitter final : public BusinessCall<HttpCall, NV_webservice::qConnectionPKEmitter> {
 public:
  HttpCallEmitter(HubCore& core, std::shared_ptr<HttpCall> call)
      : BusinessCall(core, std::move(call)) {
    m_raceOptions = m_record.race;
  }

  RequestPtr ConstructRequest(bool& commonHeaders) override {
    commonHeaders = m_record.Races();
    return m_record.write();
  }
  int32_t GetPendingMode(const CHttpRequest&) const override {
    return m_record.isSessionChecked ? 0 : kNoSessionCheck;
  }
  EmitterResult OnRequestSucceeded(CHttpRequest&) override {
    m_record.m_success = 1;
    m_record.m_resultCode = 0;
    return EmitterResult::Done;
  }

  EmitterResult InvokeCallback(CHttpRequest* request) override {
    NV_webservice::CallbackableEntity& record = *m_record.record;
    record.m_requestId = m_record.m_requestId;
    record.m_success = m_record.m_success;
    record.m_resultCode = m_record.m_resultCode;
    record.m_httpStatus = m_record.m_httpStatus;
    if (request && ReadReply(*request)) return EmitterResult::SentAgain;
    m_record.Invoke(request);
    return EmitterResult::Done;
  }

 private:
  /// True: the call goes on with another session id.
  bool ReadReply(CHttpRequest& request) {
    Reply reply(request, m_record.m_resultCode == ResultCode::kNoReply);
    const int32_t result = m_record.read ? m_record.read(reply) : 0;
    return m_record.isSessionChecked && m_record.m_success &&
           m_core.session.ResendForResultCode(request, result);
  }
};

}  // namespace

HttpCall::HttpCall(std::shared_ptr<CallbackableEntity> entity) : record(std::move(entity)) {
  m_entityType = kHttpCall;
  m_tag = record->m_tag;
}

std::shared_ptr<NV_webservice::CallbackableEntity> HttpCall::Clone() const {
  return std::make_shared<HttpCall>(*this);
}

void HttpCall::Invoke(NV_webservice::httprequest::CHttpRequest* request) {
  record->Invoke(request);
}

bool Send(HubCore& core, std::shared_ptr<HttpCall> call) {
  if (!core.hostClient || !core.hostClient->SendRequestEntity(call)) return false;
  call->record->m_requestId = call->m_requestId;
  return true;
}

void ServeHttpCalls(HubCore& core) {
  Serve<HttpCallEmitter>(core, kHttpCall);
}
