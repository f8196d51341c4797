// The description of a request: everything that decides what is sent and how. It is copyable, and
// a clone is a copy.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "httprequest/connection_policy.h"
#include "httprequest/own_domains.h"
#include "include/ssl_verify_info.h"
#include "platform/text.h"

class IQPAdvDownloadingProgress;
struct UploadFileInfo;

namespace Welm {
class IQuroCryptoUtil;
}

namespace NV_webservice::httprequest {

class IBufferSink;
class IWebSocketConnectionCallback;

enum HttpMethod : int32_t {
  kGet = 0,
  kPost = 1,
  kPut = 2,
  kPatch = 3,
  kDelete = 4,
  kGetWithBody = 5,
};

enum HttpBodyType : int32_t {
  kUrlEncoded = 0,
  kProtobuf = 1,
  kJson = 2,
  kXml = 3,
  kNoContentType = 4,
};

struct HttpHeaderItem {
  Welm::CStringT line;
  Welm::CStringT name;  // empty for a line that was added as a whole
  Welm::CStringT value;
};

/// One part of a form: a file, or bytes when there are any.
struct HttpFormPart {
  Welm::CStringT name;
  Welm::CStringT path;  // of bytes only the last component counts, as the file name
  Welm::CStringT contentType;
  std::shared_ptr<const std::string> data;
  Welm::CStringT digestParam = {};  // for its hash, and "length" for its size; empty: neither
};

/// A file that is encrypted on its way out, or decrypted on its way in.
struct HttpFormItem {
  Welm::IQuroCryptoUtil* crypto = nullptr;
  Welm::CStringT key;
  Welm::CStringT iv;
  Welm::CStringT path;
  Welm::CStringT fieldName;
  Welm::CStringT contentType;
  Welm::CStringT fileName;
  int32_t algorithm = 0;  // Welm::EncryptAlg
  int32_t blockSize = 32768;
};

struct ResponseOptions {
  int32_t gzip = 0;
  int32_t extensionFromContentType = 0;
  int32_t keepPartialFile = 0;
  int32_t replaceTarget = 0;
  int32_t sha256 = 0;
  int32_t reserved = 0;
  Welm::CStringT text = {};  // the builder's; the engine only keeps it
  int32_t progressWithoutSize = 0;
};

struct HttpRequestInfo {
  // What is asked for
  Welm::CStringT url;
  int32_t method = kGet;
  std::vector<HttpHeaderItem> headers;  // in the order of adding
  std::map<Welm::CStringT, Welm::CStringT> cookies;
  Welm::CStringT userAgent;     // empty: the client's own
  int32_t headerFlags = 0;      // how the request context decorated the request
  bool carriesIdentity = true;  // unless the flags say that it doesn't

  // Who asks
  Welm::CSensitiveStringT bearer;
  Welm::CSensitiveStringT userAndPassword;  // "user:password"
  int32_t httpAuth = 0;                     // libcurl's mask of login schemes; 0: its default

  // The body: raw bytes, or else a form of everything below them
  std::shared_ptr<const std::string> postData;
  int32_t postDataType = kNoContentType;
  std::map<Welm::CStringT, Welm::CStringT> params;
  bool paramsWithFiles = false;             // send them beside `uploadFiles` too
  std::vector<Welm::CStringT> uploadFiles;  // each one a part named "file"
  std::vector<HttpFormPart> formParts;
  std::vector<HttpFormItem> formItems;

  // The way there
  ConnectionPolicy policy;
  std::optional<SSLVerifyInfo> tls;
  int32_t forcedProxyMode = 0;  // not 0: overrules the policy's
  Welm::CStringT explicitProxy;
  std::vector<Welm::CStringT> proxyHeaders;  // whole lines
  Welm::CStringT resolveEntry;               // "host:port:address"
  bool ignoreProxy = false;                  // problems of the proxy are not looked for
  bool freshConnection = false;
  bool anyTLSVersion = false;
  bool followLocation = true;
  std::shared_ptr<const HostSet> announcedHosts;  // that may know who asks, after a redirect

  // The reply
  ResponseOptions response;
  bool responseHeadersEnabled = false;
  bool noSizeLimit = false;
  bool noBodyInLog = false;

  // A download
  bool downloadToFile = false;
  bool isResumable = false;  // the transfer library may have it, whatever its type
  Welm::CStringT localPath;
  int32_t downloadOption = 0;  // not 0: another name is found when the target can't be replaced
  int64_t rangeOffset = 0;
  int64_t rangeLength = 0;
  std::shared_ptr<IBufferSink> bufferSink;

  // A WebSocket
  bool webSocket = false;
  bool webSocketQueryInHandshake = false;
  IWebSocketConnectionCallback* webSocketListener = nullptr;

  // The transfer library
  std::shared_ptr<const UploadFileInfo> uploadInfo;
  int32_t speedLimit = -1;

  // Waiting and warning
  int32_t delaySeconds = 30;
  bool certWarningAllowed = true;
  int32_t typedRequestId = 0;
  int32_t cloneCount = 0;  // 0 for a request that was built, one more for each clone

  /// Then nobody gives up on it while something moves.
  bool MayTakeLong() const { return policy.holdSend || (downloadToFile && !localPath.empty()); }
};

}  // namespace NV_webservice::httprequest
