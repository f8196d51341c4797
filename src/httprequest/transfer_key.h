// The key under which the transfer library remembers how far a transfer has come.
#pragma once

#include "platform/text.h"

namespace NV_webservice::httprequest {

class TransferKey {
 public:
  /// Made on first use and kept on this device. Empty when it could not be stored; the next call
  /// tries again.
  const Welm::CStringT& Get();

 private:
  Welm::CStringT m_text;
};

}  // namespace NV_webservice::httprequest
