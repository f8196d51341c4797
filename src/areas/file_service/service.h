// The client of the product's file storage. There are two: the chat's, and the phone's, which has
// its own types of requests and its own listeners.
#pragma once

#include "areas/file_service/file_draft.h"
#include "platform/perf.h"

class CQuroFileService : public IQuroFileService {
 public:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  enum Owner { kChat, kPhone };

  CQuroFileService(HubCore& hub, Owner owner) : m_at{hub, owner == kPhone} {}
  CQuroFileService(const CQuroFileService&) = delete;

  /// From now on the replies of all such services find the one that has asked.
  static void AddReaders(Completions& completions);

  void AddSink(IQuroFileServiceSink* sink) override { m_sinks.AddAgain(sink); }
  void RemoveSink(IQuroFileServiceSink* sink) override;
  void RemoveProgressSink(IQPAdvDownloadingProgress* sink) override;

  bool UploadFile(const FileUploadParams_s& file, Text& requestId) override;
  bool UploadFile3rdParty(const ThirdPartyUploadParams_s& file, Text& requestId) override;
  bool UploadAttachment(const AttachmentUploadParams_s& file, Text& requestId) override;
  bool DownloadFile(const FileDownloadParams_s& file, Text& requestId) override;
  bool DownloadFileFromURL(const FileDownloadParams_s& file, Text& requestId) override;
  bool DownloadAttachment(const AttachmentDownloadParams_s& file, Text& requestId) override;
  bool DownloadToBuffer(const DownloadToBufferParams_s& range, Text& requestId) override;
  bool DeleteFile(const FileDeleteParams_s& file, Text& requestId) override;
  bool UpdateFile(const FileUpdateParams_s& file, Text& requestId) override;
  bool GetPublicDownloadLink(const PublicLinkParams_s& file, Text& requestId) override;

  bool CancelRequest(const Text& requestId, int32_t code) override;
  void ClearPendingDeletes() override { m_deletes.clear(); }
  void GetFileDigest(const Text& path, Text& digest) override;
  void DeleteResumeFiles(const Text& path) override;

  // Who reads which reply; see the table in replies.cpp.
  void RequestDoneFor_MMUploadFile(CHttpRequest& request, bool failed);
  void RequestDoneFor_MMUploadFile3rdParty(CHttpRequest& request, bool failed);
  void RequestDoneFor_MMDownloadFile(CHttpRequest& request, bool failed);
  void RequestDoneFor_MMDeleteFile(CHttpRequest& request, bool failed);
  void RequestDoneFor_MMUploadAttachment(CHttpRequest& request, bool failed);
  void RequestDoneFor_MMDownloadAttachment(CHttpRequest& request, bool failed);
  void RequestDoneFor_MMUpdateFile(CHttpRequest& request, bool failed);
  void RequestDoneFor_MMDownloadToBuffer(CHttpRequest& request, bool failed);
  void RequestDoneFor_MMGetPublicDownloadLink(CHttpRequest& request, bool failed);

 private:
  /// Stays with a request, and comes back with its reply.
  struct Asked {
    CQuroFileService* service;
    std::shared_ptr<ProgressLink> progress;
    Text server;  // to which a public link leads
  };

  bool Send(RequestPtr request, Text& requestId, const Text& server = {});
  /// Ends with the reply. `value` is the host's own mark.
  static void Measure(const Welm::PerfEvent& event, int64_t value, const Text& requestId);

  FilePlace m_at;
  SinkList<IQuroFileServiceSink> m_sinks;
  std::map<Text, std::shared_ptr<CFileServiceSinkDelegate>> m_buffers;  // by request
  std::map<Text, Text> m_deletes;  // files that are being deleted, by request
};
