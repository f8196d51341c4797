// A finished request as those see it who read its reply. Each form of the body is made when it is
// first asked for, and once.
#pragma once

#include <json/value.h>

#include <memory>
#include <optional>
#include <string_view>

#include "httprequest/http_request.h"

namespace com::norvane::webapp::proto {
class Response;
}

class Reply {
 public:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  using Response = com::norvane::webapp::proto::Response;

  /// `failed`: there is no reply.
  Reply(CHttpRequest& request, bool failed);
  ~Reply();

  CHttpRequest& Request() const { return m_request; }
  /// By which the host knows the request.
  const Welm::CStringT& Id() const { return m_request.GetRequestID(); }
  bool HasFailed() const { return m_failed; }
  int32_t Status() const { return m_request.GetHttpStatus(); }
  std::string_view Body() const;

  /// Null when the body is no such message, or empty.
  const Response* Message();
  /// The same of a request that succeeded; null for any other status than 200.
  const Response* GoodMessage() { return Status() == 200 ? Message() : nullptr; }
  /// Null when the body is no JSON, or empty.
  const Json::Value* Json();

 private:
  CHttpRequest& m_request;
  const bool m_failed;
  std::optional<std::unique_ptr<const Response>> m_message;
  std::optional<std::unique_ptr<const Json::Value>> m_json;
};
