// The library that performs large transfers and resumes broken ones. The engine hands requests to
// it; it may be absent, and then the engine performs them itself.
#pragma once

#include <json/value.h>

#include <cstdint>
#include <functional>

#include "platform/text.h"

namespace NV_webservice::httprequest {
class CHttpRequest;
}

/// The description of a chat file's upload, which travels from the file service to the library.
struct UploadFileInfo {
  int32_t channelType = 0;
  Welm::CStringT fileName;
  Welm::CStringT userJid;
  Welm::CStringT guid;  // the request id without braces
  Welm::CStringT shareJid;
  Welm::CStringT extra;
  Welm::CStringT formName;
  Welm::CStringT contentType;
  int32_t validate = 0;
  Welm::CStringT ops;  // URL-escaped JSON
  Json::Value metadata;
};

namespace commuter {

using NV_webservice::httprequest::CHttpRequest;

class commuter_handle;

/// What the engine sees of a transfer; the library's sessions derive from it.
struct commuter_session_base {
  static constexpr int32_t kResultRecorded = 9;
  int32_t m_resultState = 0;
};

struct commuter_session_params {
  enum Kind : int32_t { kDownload = 1, kUpload = 2, kAsConfigured = 9 };
  int32_t kind = kDownload;
  Welm::CStringT url;
  Welm::CStringT guid;
  Welm::CStringT localPath;
  int32_t flags = 0;
  int32_t connectTimeout = 0xffff;  // seconds; 0xffff: 60
  int32_t speedLimit = -1;          // bytes per second; negative: the common switch decides
  int64_t rangeOffset = 0;
  int64_t rangeLength = 0;
  Welm::CStringT keyText;  // key of the files that remember how far a transfer came
  Welm::CStringT userAgent;
  Welm::CStringT caBundlePath;
  std::vector<Welm::CStringT> headerLines;
  UploadFileInfo uploadInfo;

  /// The request's own callbacks. Each may be empty, and runs on the library's thread.
  std::function<size_t(const char* line, size_t length)> onHeader;
  std::function<int(int socket, int purpose)> onSocket;
  std::function<size_t(const char* bytes, size_t length)> onBody;
  std::function<void(double downTotal, double down, double upTotal, double up)> onProgress;
};

/// Through this the library reports the life of a transfer. The operations named "host" are called
/// from drain(), all others on the library's thread.
class commuter_sink_t {
 public:
  using Session = commuter_session_base;
  enum Decision : int32_t { kRetryNow = 0, kGiveUp = 1, kWaitForProxyLogin = 2 };

  virtual ~commuter_sink_t() = default;
  virtual void on_session_created(Session*, CHttpRequest*) {}
  virtual void on_session_starting(Session*, CHttpRequest*) {}
  virtual void on_session_cancelled(Session*, int32_t /*reason*/, CHttpRequest*) {}
  virtual void on_cancel_finished(Session*, int32_t /*reason*/, CHttpRequest*) {}  // host
  virtual void on_session_paused(Session*, CHttpRequest*) {}
  virtual int32_t decide_on_failure(Session*, int32_t /*code*/, CHttpRequest*) { return kGiveUp; }
  virtual void on_session_ended(Session*, int32_t /*code*/, CHttpRequest*) {}
  virtual void on_session_finished(Session*, int32_t /*code*/, CHttpRequest*) {}        // host
  virtual void on_progress(Session*, CHttpRequest*, double, double, double, double) {}  // host
  virtual void on_handle_added(commuter_handle*, CHttpRequest*) {}
  virtual void on_socket(commuter_handle*, int /*socket*/, CHttpRequest*) {}
  virtual void on_headers_complete(commuter_handle*, CHttpRequest*) {}
  virtual void on_body_data(commuter_handle*, int, const char**, size_t*, CHttpRequest*) {}
  virtual void on_handle_resumed(commuter_handle*, int32_t /*notice*/, CHttpRequest*) {}
};

class ITransferLibrary {
 public:
  virtual ~ITransferLibrary() = default;

  /// 0 when the library took the transfer. `easyHandle` is the request's libcurl handle, which
  /// stays with the request.
  virtual int32_t create_session(commuter_sink_t* sink, void* easyHandle,
                                 const commuter_session_params& params, CHttpRequest* request) = 0;

  /// Kind 1: a proxy prompt was answered (1) or cancelled (2). Kind 2: speed limits are on (-1) or
  /// off (0).
  virtual void SetLimit(int32_t kind, int32_t value) = 0;
  virtual void CancelRequest(const Welm::CStringT& guid, int32_t code) = 0;

  /// Host thread: delivers progress and finished transfers.
  virtual void drain() = 0;
  /// Ends all transfers without reporting them.
  virtual void Shutdown() = 0;
};

}  // namespace commuter
