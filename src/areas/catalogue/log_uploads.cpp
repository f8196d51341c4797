#include "areas/catalogue/log_uploads.h"

#include <algorithm>

#include "areas/catalogue/catalogue.h"
#include "core/call_back.h"
#include "qNet/url_request_client.h"
#include "requests/draft.h"
#include "requests/typed_row.h"

namespace {

/// Logs are uploaded also when nobody is signed in, so only the session key goes with them.
RequestPtr CreateStatAppendRequest(HubCore& core, WriteMonitorLogRequest& r) {
  constexpr const char* kTypes[] = {"", "qf", "tech"};
  constexpr int32_t kWaitForProxies = 10'000;  // milliseconds
  Draft draft = Post(core.context, core.context.GetLogFilesUrl(), "stat/append");
  draft.Segment(Escaped(core.context.GetClientGUID()));
  if (r.m_channel == 1 || r.m_channel == 2) draft.Query("type", kTypes[r.m_channel]);
  if (!r.m_policyVersion.empty()) draft.HeaderLine("QM-VER-LOGPOLICY:" + r.m_policyVersion);
  RequestPtr request = draft.Needs(r.m_data)
                           .Body(r.m_data, NV_webservice::httprequest::kUrlEncoded)
                           .Policy({.holdSend = 1, .proxyAuthPolicy = 1})
                           .NoCommonHeaders()
                           .Finish();
  if (!request) return nullptr;
  core.context.AddSessionKeyCookie(*request);
  if (core.client && !core.client->GetProxyManager().IsDetected())
    request->SetDelay(kWaitForProxies);
  return request;
}

RequestPtr CreateSnowplowCollectorRequest(CNVWebServiceContext& context,
                                          WriteSnowplowEventsRequest& r) {
  return Post(context, context.GetCollectionOption(r.m_channel).m_url,
              "com.snowplowanalytics.snowplow/tp2")
      .Needs(r.m_data)
      .Body(r.m_data, NV_webservice::httprequest::kJson)
      .Policy({.holdSend = 1, .proxyAuthPolicy = 1})
      .NoCommonHeaders()
      .Finish();
}

/// Also when it comes with an error.
template <class Request>
void ReadAnswer(Request& r, Reply& reply) {
  r.m_reply = reply.Body();
}

constexpr TypedRow kRows[] = {
    Row<CreateStatAppendRequest>(12, FromReply<ReadAnswer<WriteMonitorLogRequest>>),
    Row<CreateSnowplowCollectorRequest>(14, FromReply<ReadAnswer<WriteSnowplowEventsRequest>>),
};

}  // namespace

const std::span<const TypedRow> g_logRequests = kRows;

bool LogUploads::Send(NV_webservice::LogUpload upload, Done done) {
  constexpr int kFirstTelemetry = 3;
  const auto finish = [this, done](const auto& request) {
    done(request.m_result, request.m_reply);
    Forget(request);
  };
  if (upload.channel >= kFirstTelemetry) {
    auto request = std::make_unique<CallBack<WriteSnowplowEventsRequest>>(finish);
    request->m_data = upload.text;
    request->m_channel = upload.channel;
    return Send(std::move(request));
  }
  auto request = std::make_unique<CallBack<WriteMonitorLogRequest>>(finish);
  request->m_data = upload.text;
  request->m_policyVersion = upload.policyVersion;
  request->m_channel = upload.channel;
  return Send(std::move(request));
}

bool LogUploads::Send(std::unique_ptr<BaseRequest> request) {
  if (!m_core.client || !m_core.client->SendTypedRequest(request.get(), 1)) return false;
  m_underWay.push_back(std::move(request));
  return true;
}

/// It is still calling, so it is deleted with the next one.
void LogUploads::Forget(const BaseRequest& request) {
  const auto mine = std::ranges::find(m_underWay, &request, &std::unique_ptr<BaseRequest>::get);
  m_last = std::move(*mine);
  m_underWay.erase(mine);
}
