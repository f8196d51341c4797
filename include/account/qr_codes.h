// QR codes by which room systems and phones recognise each other. Their service alone knows what
// the texts in them mean.
#pragma once

#include <cstdint>
#include <map>

#include "platform/text.h"

class IQrCodes {
 public:
  using Text = Welm::CStringT;
  virtual ~IQrCodes() = default;

  virtual int GetQrData(const Text& t, const Text& ein, Text& requestId) = 0;
  virtual int PostQrAction(const Text& t, const Text& ein, Text& requestId) = 0;
  virtual int EncyrptQrInfo(const Text& type, const Text& oriInfo, Text& requestId) = 0;
  virtual int DecryptQrInfo(const Text& type, const Text& encInfo, Text& requestId) = 0;
};

class IQrCodesSink {
 public:
  using Text = Welm::CStringT;
  virtual ~IQrCodesSink() = default;

  virtual void OnPostQrAction(const Text& /*id*/, int32_t /*code*/) {}
  virtual void OnGetQrData(const Text& /*id*/, int32_t /*code*/,
                           const std::map<Text, Text>& /*data*/) {}
  virtual void OnEncyrptQrInfo(const Text& /*id*/, int32_t /*code*/, const Text& /*data*/) {}
  virtual void OnDecryptQrInfo(const Text& /*id*/, int32_t /*code*/, const Text& /*data*/) {}
};
