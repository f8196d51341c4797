// Voicemails, recordings and prompts, each fetched with a plain request. Only the product's own
// servers get the phone key with it.
#pragma once

#include "core/hub_core.h"
#include "phone/phone_service_api.h"

class PhoneFiles : public virtual IPhoneFiles {
 public:
  explicit PhoneFiles(HubCore& hub);

  /// The hub makes it, for the phone alone.
  void SetFileService(IQuroFileService* service) { m_fileService = service; }

  void AddListener(IPBXWebServiceListener* listener) override { m_listeners.Add(listener); }
  void RemoveListener(IPBXWebServiceListener* listener) override { m_listeners.Remove(listener); }
  bool NotifyListeners(const SessionTokenSet_s& keys) override;

  bool ProcessFileRequest(const PBXFileRequestInfo& file, Text& requestId,
                          int32_t replaceTarget) override;
  bool ProcessPlayFileURLRequest(const PBXPlayFileURLInfo& file, Text& requestId) override;

  Text GetPlayFileURL(const Text& path, const Text& type, const Text& subType) override;
  Text GetEndpointURL6071(const Text& path) override;
  Text GetMimeType(const Text& extension) override;
  IUrlParser* CreateUrlParser() override;

  IQuroFileService* GetFileService() override { return m_fileService; }
  void FileServiceCall0(IQuroFileServiceSink* sink) override;
  void FileServiceCall1(IQuroFileServiceSink* sink) override;
  void FileServiceCall2(IQPAdvDownloadingProgress* sink) override;

 private:
  using CHttpRequest = CNVWebServiceContext::CHttpRequest;

  bool Submit(RequestPtr request, Text& requestId);
  void OnResponseFor_PbxDownloadFileRequest(CHttpRequest& request, bool failed);
  void OnResponseFor_PbxPlayFileURLRequest(CHttpRequest& request, bool failed);
  /// True: the request comes again, with another key.
  bool IsSentAgain(const CHttpRequest& request, int32_t code);

  HubCore& m_core;
  SinkList<IPBXWebServiceListener> m_listeners;
  IQuroFileService* m_fileService = nullptr;
};
