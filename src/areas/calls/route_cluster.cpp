#include <response.pb.h>

#include "areas/calls/calls.h"
#include "calls/route_cluster.h"
#include "requests/business_call.h"
#include "requests/draft.h"
#include "requests/private_texts.h"

using NV_webservice::httprequest::kEmitterRequest;

namespace {

struct RouteCluster final
    : BusinessCall<qRouteClusterRequestEntity, NV_webservice::qConnectionPKEmitter> {
  using BusinessCall::BusinessCall;

  RequestPtr ConstructRequest(bool& commonHeaders) override {
    commonHeaders = true;
    return Post(m_context, "routewebdm", kEmitterRequest)
        .Version()
        .Param("hemail", HashOfEmail(m_record.m_email))
        .Param("type", m_record.m_type)
        .NoCommonHeaders()
        .Finish();
  }
  int32_t GetPendingMode(const CHttpRequest&) const override { return kNoSessionCheck; }

  void OnRequestFailed(EmitterFailure reason, CHttpRequest* request) override {
    BusinessCall::OnRequestFailed(reason, request);
    TakeTransferCode(reason, request);
  }
  EmitterResult HandleResponse(CHttpRequest& request, const Response& reply) override {
    if (reply.has_result()) m_record.m_resultCode = reply.result();
    ServerDomainInfo domains;
    if (!m_core.user.HasSignedInSince(request)) {
      m_core.ApplyServerDomainFromResponse(&request, reply, 0, domains);
    }
    m_record.m_success = 1;
    return EmitterResult::Done;
  }
};

}  // namespace

void ServeRouteCluster(HubCore& core) {
  Serve<RouteCluster>(core, 50010);
}
