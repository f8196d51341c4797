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

/// How transfers end. 0: done; to 100: with that code of libcurl; above: with that status of the
/// server. The library's own results are negative.
enum TransferResult : int32_t {
  kNoThread = -2,
  kBadDescription = -3,
  kNotTaken = -6,  // by libcurl
  kSameId = -8,
  kBadReply = -9,
  kSourceUnreadable = -10,
  kSourceBroken = -11,
  kNotWritten = -12,
  kCancelled = -13,
  kExpired = -14,
  kNoRanges = -15,
  kStopped = -18,
  kLeftToEngine = -100,  // the library can't perform it: the engine does it after all
};

/// Whether another run may go on with it.
constexpr bool IsKept(int32_t result) {
  return result > 0 || result == kExpired || result == kStopped;
}

/// What hosts learn. Libcurl is content with any server that answers.
int32_t CurlCodeOf(int32_t result);

enum TransferFlag : int32_t {
  kSingleStream = 0x20,
  kOwnProxy = 0x40,  // the request chooses the way, not the library
  kNoSpeedLimit = 0x80,
  kExplicitRange = 0x400,
};

/// What the engine sees of a transfer; the library's sessions derive from it.
struct commuter_session_base {
  static constexpr int32_t kResultRecorded = 9;
  int32_t m_resultState = 0;
  /// Bytes of the whole file, of which each request moves only a part; -1 when that isn't known.
  int64_t m_wholeSize = -1;
};

struct commuter_session_params {
  enum Kind : int32_t { kDownload = 1, kUpload = 2, kAsConfigured = 9 };
  int32_t kind = kDownload;
  Welm::CStringT url;
  Welm::CStringT guid;
  Welm::CStringT localPath;
  int32_t flags = 0;        // TransferFlag
  int32_t speedLimit = -1;  // bytes per second; negative: the common switch decides
  int64_t rangeOffset = 0;
  int64_t rangeLength = 0;
  Welm::CStringT keyText;  // key of the files that remember how far a transfer came
  UploadFileInfo uploadInfo;
  bool needsReply = false;  // `onWhole` reads headers of a reply, so there must have been one

  /// The request's own callbacks. Each may be empty.
  std::function<void(int64_t total, int64_t now)> onProgress;  // the library's thread
  /// Part of a reply's body. The count of bytes taken; fewer than given end the transfer. A range
  /// that goes to a listener comes from drain(), the reply to an upload on the library's thread.
  std::function<size_t(const char* bytes, size_t length)> onBody;
  /// Gives a download that is whole and on disk its final name. The library's file thread.
  std::function<bool(const std::string& dataFile)> onWhole;
};

/// Through this the library reports the life of a transfer. The operations named "host" are called
/// from drain(), all others on the library's thread.
class commuter_sink_t {
 public:
  using Session = commuter_session_base;
  enum Decision : int32_t {
    kRetryNow = 0,
    kGiveUp = 1,
    kWaitForProxyLogin = 2,
    kAskAgain = 3,  // after a moment: it isn't known yet which way the request goes
  };

  virtual ~commuter_sink_t() = default;
  /// Before each attempt. The request's handle then says again what the request says, and the
  /// library adds what it wants of it this time.
  virtual int32_t on_session_starting(Session*, CHttpRequest*) { return kRetryNow; }
  virtual int32_t decide_on_failure(Session*, int32_t /*code*/, CHttpRequest*) { return kGiveUp; }
  /// A proxy's question for a login was answered (1) or cancelled (2). The next attempt follows.
  virtual void on_handle_resumed(Session*, int32_t /*notice*/, CHttpRequest*) {}
  virtual void on_session_cancelled(Session*, int32_t /*reason*/, CHttpRequest*) {}
  virtual void on_session_ended(Session*, int32_t /*code*/, CHttpRequest*) {}
  /// The size of the file, a range of which is coming; 0 when the server didn't say.
  virtual void on_headers_complete(Session*, int64_t /*total*/, CHttpRequest*) {}  // host
  virtual void on_cancel_finished(Session*, int32_t /*reason*/, CHttpRequest*) {}  // host
  virtual void on_session_finished(Session*, int32_t /*code*/, CHttpRequest*) {}   // host
};

class ITransferLibrary {
 public:
  virtual ~ITransferLibrary() = default;

  /// 0 when the library took the transfer. `easyHandle` is the request's libcurl handle, which
  /// stays with the request. A second stream belongs to a clone of the request.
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
