#include "host/module_request.h"

#include <qurobase-web-service.pb.h>

#include <chrono>
#include <thread>

#include "bus_messages.h"
#include "crypto/encodings.h"
#include "web_service_api.h"
#include "web_service_sink.h"

namespace {

struct ReplySink : INVWebServiceSink {
  void OnModuleReply(const Welm::CStringT& text) override {
    std::string bytes;
    crypto::FromBase64(text, bytes);
    response.ParseFromString(bytes);
  }
  qurobase_web_service::Response response;
};

}  // namespace

std::string AskThroughModule(ModuleHost& module, const std::string& url) {
  qurobase_web_service::Request request;
  request.mutable_http_request()->set_id("example");
  request.mutable_http_request()->set_method("GET");
  request.mutable_http_request()->set_url(url);

  auto* const api = module.Query<INVWebServiceAPI>(kWebServiceAPI);
  ReplySink sink;
  api->AddSink(&sink);
  const bool isSent = api->HandleQBRequest(crypto::ToBase64(request.SerializeAsString()));
  while (isSent && !sink.response.has_http_response()) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    module.Tick();
  }
  api->RemoveSink(&sink);

  const auto& reply = sink.response.http_response();
  if (!isSent) return "refused";
  if (!reply.error().empty()) return reply.error();
  return std::to_string(reply.status_code()) + "\n" + reply.body();
}
