// By which phone numbers people reach a meeting.
#pragma once

#include "records/tele_conference_proto.h"

class CQuroTeleConfParams final : public TeleConfParamsAccessors {
 public:
  /// False, and no numbers at all, for what can't be read.
  bool ParseFromBuffer(const std::string& bytes) override;
  int32_t GetReservedA() const override { return 0; }
  int32_t GetReservedB() const override { return 0; }
};

class CQuroTeleConfResult final : public TeleConfResultAccessors {
 public:
  /// A number without toll stays until another one comes.
  bool ParseFromBuffer(const std::string& bytes) override;
  void GetResult(int32_t& code, Welm::CStringT& tollNumber,
                 Welm::CStringT& tollFreeNumber) const override;
};
