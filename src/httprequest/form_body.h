// The form that carries files and parameters.
#pragma once

#include <curl/curl.h>

#include <string>
#include <vector>

#include "httprequest/request_info.h"

namespace NV_webservice::httprequest {

class FormBody {
 public:
  explicit FormBody(const HttpRequestInfo& info) : m_info(info) {}

  /// Whether there is anything to send; without it a POST goes out empty.
  bool IsEmpty() const;
  /// Forms with files take their time: such a request has no timeout, and `Open` runs on the file
  /// thread.
  bool HasFiles() const;

  /// Opens and hashes the files, once. False when one can't be read: the request then fails with
  /// libcurl's code 26, before anything is sent.
  bool Open();
  /// Header lines that tell size and hash of the files. After `Open`.
  const std::vector<std::string>& HeaderLines() const { return m_headerLines; }

  /// The form of one attempt. The caller frees it after the transfer.
  curl_mime* Build(CURL* handle);

 private:
  const HttpRequestInfo& m_info;
  std::vector<std::string> m_headerLines;
};

}  // namespace NV_webservice::httprequest
