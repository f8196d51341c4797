#include "areas/account/account_calls.h"

#include <response.pb.h>

#include "areas/account/account.h"
#include "platform/machine.h"

namespace {

constexpr int32_t kNavigation = 630;

void TellNavigation(HubCore& hub, Account::CHttpRequest& request, bool failed) {
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFSubmitNavIconList");
  Reply reply(request, failed);
  const auto* const message = reply.GoodMessage();
  int32_t code = int32_t(request.GetErrorCode());
  Welm::CStringT text = "response error";
  if (failed) {
    code = ResultCode::kNoReply;
    text = "request overtime";
  } else if (reply.Status() != kGoodStatus) {
    text = "http status error";
  } else if (message) {
    code = message->result();
    text = message->errormessage();
  }
  hub.sinks.Notify(&INVWebServiceSink::OnSubmitNavIconList, request.GetRequestID(), code, text);
}

}  // namespace

void AccountCalls::ServeNavigation() {
  HubCore& hub = m_hub;
  hub.completions.Add(kNavigation, [&hub](Account::CHttpRequest& request, bool failed) {
    TellNavigation(hub, request, failed);
  });
}

int AccountCalls::SubmitNavIconList(const Welm::CStringT& icons, int32_t reset) {
  Welm::CStringT requestId;
  return Submit(m_hub, requestId,
                AskWebServer(m_hub, "user/navigation_customize", kNavigation)
                    .RefuseIf(icons.empty() && !reset)
                    .Param("cdv", Welm::GetDisplayVersion())
                    .Param("cm_nav", icons.empty() ? "null" : icons)
                    .Param("reset", reset ? "true" : "false"));
}
