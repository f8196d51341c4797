// Logs, crash reports and feedback on their way to the maker.
#pragma once

#include "client/log_api.h"
#include "core/hub_core.h"

/// There is never more than one such request; others wait for their turn.
bool IsSendingClientLogs(HubCore& hub);

class ClientLogs : public virtual INVWebServiceLogAPI {
 public:
  explicit ClientLogs(HubCore& hub);

  // log_uploads.cpp

  bool SendClientLogs(const Text& logType, const std::vector<Text>& paths, Text& requestId,
                      const Text& body) override;
  bool SendFeedback(const Text& content, Text& requestId, int32_t wait,
                    const std::map<Text, Text>& fields) override;
  bool SendReportInChannel(const ChannelReportParams_s& params, Text& requestId) override;
  void TakePendingLogRecords(std::vector<PendingLogRecord>& records) override;

  // log_packages.cpp

  void UploadPendingMemLogs(std::vector<Text>& requestIds, int32_t mode) override;
  bool DumpMemLogAndUpload(const MemLogUploadParams_s& params, Text& requestId) override;
  bool PackagePbxClientLog(const Text& path, Text& requestId, const Text& tag) override;
  bool PackageAllLogs(const Text& path, int32_t encrypt) override;
  bool PackageModuleLogs(const std::vector<uint32_t>& modules, const Text& path,
                         int32_t withMemoryLog) override;
  bool ZipLogFile(const Text& path, int32_t encrypt, int32_t keepSource) override;

 private:
  /// Without the files, which `carried` only names: it takes along one of them or all.
  RequestPtr MakeUpload(const Text& logType, const std::vector<Text>& carried, const Text& body);
  /// Whether a request that has not ended takes the file along.
  bool IsOnItsWay(const Text& path) const;
  /// `pack` runs on the worker, and tells whether there is a package now.
  bool PackAndSend(const Text& logType, const Text& package, std::function<bool()> pack,
                   Text& requestId);
  /// Leaves only the encrypted copy, and changes the path to its name. False: all stays.
  bool Seal(Text& path);

  HubCore& m_hub;
  std::vector<std::weak_ptr<const std::vector<Text>>> m_carried;  // files, by request
};
