#include "calls/sms_invitation.h"

#include <request.pb.h>
#include <response.pb.h>

#include "areas/calls/calls.h"
#include "model/options.h"
#include "records/meeting_calls_proto.h"
#include "requests/business_call.h"
#include "requests/draft.h"
#include "serialize/utf8.h"

using NV_webservice::httprequest::kEmitterRequest;

namespace {

struct SmsInvitation final : BusinessCall<qInviteToCallBySMSRequestEntity> {
  using BusinessCall::BusinessCall;

  RequestPtr ConstructRequest(bool& commonHeaders) override {
    commonHeaders = true;
    com::norvane::webapp::proto::Request message;
    FromDataToProto(m_record, *message.mutable_sendsmsproto());
    message.mutable_meeting();
    const Welm::CStringT token = m_context.ForServer(m_context.GetWebServerURL(), m_record.m_token);
    if (!token.empty()) message.mutable_meeting()->set_token(Utf8(token));
    return Post(m_context, "conf/invite/sms", kEmitterRequest)
        .Query("uid", AsGiven(m_record.m_uid))
        .Query("aid", AsGiven(m_record.m_aid))
        .Query("mn", m_record.m_meetingNumber)
        .Proto(message)
        .NoCommonHeaders()
        .Finish();
  }
  void OnRequestFailed(EmitterFailure reason, CHttpRequest* request) override {
    BusinessCall::OnRequestFailed(reason, request);
    TakeTransferCode(reason, request);
  }
  EmitterResult HandleResponse(CHttpRequest&, const Response& reply) override {
    if (reply.has_result()) m_record.m_resultCode = reply.result();
    const std::string* const id = FindOption(reply.meeting().options130(), "messageId");
    m_record.m_messageId = id ? *id : std::string();
    m_record.m_success = 1;
    return EmitterResult::Done;
  }
};

}  // namespace

void ServeSmsInvitation(HubCore& core) {
  Serve<SmsInvitation>(core, 50006);
}
