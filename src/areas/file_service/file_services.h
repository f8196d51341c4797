// The two file services, of which hosts get the chat's from the hub, and the phone's from the
// phone.
#pragma once

#include "areas/file_service/service.h"

class FileServices : public virtual INVWebServiceFiles {
 public:
  explicit FileServices(HubCore& hub) : m_hub(hub) {
    CQuroFileService::AddReaders(hub.completions);
  }

  void SetFileServiceSink(IQuroFileServiceSink* sink) override { m_chat.AddSink(sink); }
  void RemoveFileServiceSink(IQuroFileServiceSink* sink,
                             IQPAdvDownloadingProgress* progress) override {
    m_chat.RemoveSink(sink);
    m_chat.RemoveProgressSink(progress);
  }
  IQuroFileService* GetFileService() override {
    return m_hub.client && m_hub.context.m_pAppInstance ? &m_chat : nullptr;
  }

 protected:
  IQuroFileService& PhoneFileService() { return m_phone; }

 private:
  HubCore& m_hub;
  CQuroFileService m_chat{m_hub, CQuroFileService::kChat};
  CQuroFileService m_phone{m_hub, CQuroFileService::kPhone};
};
