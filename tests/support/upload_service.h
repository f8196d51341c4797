// A web service that takes large files in parts.
#pragma once

#include <functional>
#include <map>
#include <mutex>

#include "tests/support/web_service.h"

class UploadService {
 public:
  /// Answers "/upload/init", "/upload/parts" and "/upload/complete" of that service.
  explicit UploadService(WebService& web);

  /// The whole files, in the order in which they were concluded.
  std::vector<std::string> Files() const;
  /// Numbers of the parts in the order in which they came, of all uploads.
  std::vector<int> Parts() const;
  /// Forgets all uploads that have begun, as after a day.
  void Forget();

  /// Runs before a part or the end is answered, on the connection's thread, and may let the client
  /// wait. To be set while there are no requests.
  std::function<void(const ReceivedRequest&)> onRequest = [](const ReceivedRequest&) {};

 private:
  struct Upload {
    std::map<int, std::string> parts;
  };
  ScriptedReply Begin();
  ScriptedReply Take(const ReceivedRequest& request);
  ScriptedReply Conclude(const ReceivedRequest& request);

  mutable std::mutex m_mutex;  // guards all below
  std::map<std::string, Upload> m_uploads;
  int m_count = 0;
  std::vector<std::string> m_files;
  std::vector<int> m_parts;
};
