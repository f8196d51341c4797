#include "qWebService/module_reply.h"

#include <qurobase-web-service.pb.h>

#include "crypto/encodings.h"

Welm::CStringT EncodeUrlRequestResult(const UrlRequestResult_s& result) {
  qurobase_web_service::Response message;
  if (result.kind == UrlRequestResult_s::kHttp) {
    auto& reply = *message.mutable_http_response();
    reply.set_id(result.requestId);
    reply.set_error(result.error);
    reply.set_status_code(result.status);
    reply.set_body(result.body);
    reply.mutable_headers()->insert(result.headers.begin(), result.headers.end());
  } else {
    auto& reply = *message.mutable_dns_txt_lookup_response();
    reply.set_id(result.requestId);
    reply.set_error(result.error);
    for (const std::string& record : result.records) reply.add_txt_records(record);
  }
  return crypto::ToBase64(message.SerializeAsString());
}
