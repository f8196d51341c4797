// Small services for the client itself.
#pragma once

#include "core/hub_core.h"
#include "requests/draft.h"

class ClientServices : public virtual IClientServices {
 public:
  explicit ClientServices(HubCore& hub) : m_hub(hub) {
    AddWebCalls();
    AddUpdates();
    AddDownloads();
  }

  // web_calls.cpp

  bool GetQakQueryParam(Welm::CSensitiveStringT& parameter, int32_t useContextKey) override;
  bool SendEmailInvitation(const Text& meetingId, const Text& userName, const Text& attendees,
                           Text& requestId) override;
  bool GetMeetingInviteUrl(const Text& type, const Text& id, const Text& email,
                           Text& requestId) override;
  bool GetQCList(Text& requestId, int32_t freshConnection) override;
  bool FetchNOSCredential(Text& requestId) override;
  bool RawUrlRequest(const Text& url, Text& requestId) override;
  bool SendPostHttpMessage(const Text& url, const Fields& fields, Text& requestId) override;
  bool SendGetHttpMessage(const Text& url, Text& requestId) override;

  // updates.cpp

  bool CheckUpgrade(int32_t componentKind, Text& requestId) override;
  bool GetReleaseNote(Text& requestId, int32_t manual) override;

  // downloads.cpp

  bool DownloadingFile(const Text& url, const Text& path, Text& requestId,
                       const DownloadOptions_s& options) override;
  bool DownloadByUrl(const Text& url, const Text& path, Text& requestId,
                     const DownloadOptions_s& options) override;
  bool AdvDownloadingFile(const Text& url, const Text& path, IQPAdvDownloadingProgress* progress,
                          Text& requestId) override;

 private:
  void AddWebCalls();
  void AddUpdates();
  void AddDownloads();

  HubCore& m_hub;
};
