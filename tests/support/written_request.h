// A request that was built, but not sent, as one line of text, so that a table of cases can hold
// what is expected:
//
//   POST https://web.example/conf/invitees?q=1 [cv=6.1&mn=123] {"json":1} <XMS-Ver: 1.0>
//
// Form fields stand in brackets, bodies of bytes are hexadecimal, the request's own id is "{id}",
// and of the headers only those are shown that not every request has.
#pragma once

#include <set>

#include "core/context.h"

inline std::string WrittenBody(const NV_webservice::httprequest::HttpRequestInfo& info) {
  if (info.postDataType != NV_webservice::httprequest::kProtobuf) return *info.postData;
  std::string hex;
  for (const unsigned char c : *info.postData) {
    constexpr char kDigits[] = "0123456789abcdef";
    hex += {kDigits[c >> 4], kDigits[c & 15]};
  }
  return hex;
}

inline std::string Written(CNVWebServiceContext& context,
                           const NV_webservice::httprequest::CHttpRequest& request) {
  using namespace NV_webservice::httprequest;
  constexpr const char* kMethods[] = {"GET", "POST", "PUT", "PATCH", "DELETE"};
  const HttpRequestInfo& info = request.GetRequestInfo();
  std::string text = std::string(kMethods[info.method]) + " " + info.url;
  std::string fields;
  for (const auto& [name, value] : info.params) {
    fields += (fields.empty() ? " [" : "&") + name + "=" + value;
  }
  if (!fields.empty()) text += fields + "]";
  if (info.postData) text += " " + WrittenBody(info);

  CHttpRequest usual(request.m_type, info.url, info.method);
  context.AddCommonHeaders(usual);
  std::set<std::string> common;
  for (const auto& header : usual.GetRequestInfo().headers) common.insert(header.line);
  for (const auto& header : info.headers) {
    if (!common.contains(header.line)) text += " <" + header.line + ">";
  }
  const std::string& id = request.GetRequestID();
  if (const size_t at = text.find(id); at != text.npos) text.replace(at, id.size(), "{id}");
  return text;
}
