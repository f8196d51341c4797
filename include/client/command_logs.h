#pragma once

#include <cstdint>

/// The host's notes about the commands that users give. It offers them as client data.
class IUICommandLogData {
 public:
  static constexpr int kClientDataKind = 4;
  virtual ~IUICommandLogData() = default;
  /// Whether the last batch has reached the server.
  virtual void SetUploadState(int32_t isUploaded) = 0;
};
