// Files at the product's file service, and keys for what is shared. `m_headerKind` says which
// access key is sent: 2: the second; 6: none; others: the first.
#pragma once

#include "base_request.h"

class IQPAdvDownloadingProgress;

/// Loads a file that the file service keeps. One that is being loaded already is not asked for
/// again.
struct DownloadFromFileServer : BaseRequest {
  DownloadFromFileServer() : BaseRequest(51) {}

  Welm::CStringT m_url;  // a path alone is one of the web server
  Welm::CStringT m_localPath;
  int32_t m_downloadOption = 0;  // not 0: another name when the file can't be replaced
  bool m_addsExtension = false;  // that of the file's type
  bool m_keepsPartialFile = false;
  bool m_addsCommonHeaders = false;
  int32_t m_headerKind = 0;
};

/// The bytes must live until the request is done.
struct FileUploadRequest : BaseRequest {
  FileUploadRequest() : BaseRequest(52) {}

  Welm::CStringT m_localPath;  // names the file and its type
  // The server's own numbers, passed on as they are. Channel 0 isn't told.
  int32_t m_channel = 0;
  int32_t m_fileType = 0;
  int32_t m_expiry = 0;  // seconds; 0 is told, too
  int32_t m_headerKind = 0;
  IQPAdvDownloadingProgress* m_progressSink = nullptr;
  int32_t m_progressTag = 0;  // has no effect
  const void* m_data = nullptr;
  int64_t m_dataLength = 0;

  Welm::CStringT m_fileId;
};

struct FileShareLinkRequest : BaseRequest {
  FileShareLinkRequest() : BaseRequest(53) {}

  Welm::CStringT m_fileId;
  int32_t m_relativeExpiry = 0;
  int32_t m_headerKind = 0;

  Welm::CStringT m_link;
};

struct RefreshShareKeyRequest : BaseRequest {
  RefreshShareKeyRequest() : BaseRequest(102) {}

  Welm::CSensitiveStringT m_shareKey;
};
