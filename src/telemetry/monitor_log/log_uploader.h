// The way by which a channel's uploads leave the module.
#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace NV_webservice {

struct LogUpload {
  int channel;  // 0 to 2: log lines; 3 and 4: one tracker payload
  std::string text;
  std::string policyVersion;  // channels 0 to 2
};

struct LogUploader {
  /// `result` is 0 only after HTTP status 200; `body` is the reply as received.
  using Done = std::function<void(int result, std::string_view body)>;

  virtual ~LogUploader() = default;
  /// False: refused, and `done` is never called. True: it is called once, later, on the host
  /// thread.
  virtual bool Send(LogUpload upload, Done done) = 0;
};

}  // namespace NV_webservice
