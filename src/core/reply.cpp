#include "core/reply.h"

#include <response.pb.h>

#include "platform/json.h"
#include "serialize/message_buffer.h"

Reply::Reply(CHttpRequest& request, bool failed) : m_request(request), m_failed(failed) {}
Reply::~Reply() = default;

std::string_view Reply::Body() const {
  if (m_failed) return {};
  return {m_request.GetResponseData(), m_request.GetResponseDataSize()};
}

const Reply::Response* Reply::Message() {
  if (!m_message) {
    auto message = std::make_unique<Response>();
    const std::string_view body = Body();
    if (!ParseProtoFromBuffer(*message, body)) message.reset();
    m_message = std::move(message);
  }
  return m_message->get();
}

const Json::Value* Reply::Json() {
  if (!m_json) {
    auto json = std::make_unique<::Json::Value>();
    if (!Welm::ParseJson(Body(), *json)) json.reset();
    m_json = std::move(json);
  }
  return m_json->get();
}
