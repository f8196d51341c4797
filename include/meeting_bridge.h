// The bridge by which the host's meetings and this module hand texts to each other. The host's
// message-queue service knows it by name.
#pragma once

#include <cstdint>

#include "message_queue_client.h"
#include "platform/text.h"

class IQMMeetingBridgeExport {
 public:
  static constexpr char kClassId[] = "QMMeetingBridgeExportInterface_Class_ID";
  virtual ~IQMMeetingBridgeExport() = default;
  virtual bool IsReadyForStart() = 0;
  virtual bool IsReadyForJoin() = 0;
};

/// Texts by their numbers.
class IQMMeetingBridgeMemStorage {
 public:
  static constexpr char kClassId[] = "QMMeetingBridgeMemStorage_Class_ID";
  enum Key : int32_t { kLiteToken = 6035, kCustomKey = 6100 };

  virtual ~IQMMeetingBridgeMemStorage() = default;
  virtual void GetValue(int32_t key, Welm::CSensitiveStringT& value) = 0;
  /// Of the last two arguments the module gives 0.
  virtual void SetValue(int32_t key, const Welm::CSensitiveStringT& value, int32_t, int32_t) = 0;
};

/// The host's message-queue service, offered under `kClassId`. It knows the loaded modules.
class IWelmMessageQueueService {
 public:
  static constexpr char kClassId[] = "WelmMessageQueueService";
  virtual ~IWelmMessageQueueService() = default;
  /// Null when no such module is loaded.
  virtual Welm::IWelmMessageQueueClient* GetModule(const char* name) = 0;
};
