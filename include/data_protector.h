// Protects texts that the host keeps on this device, under secrets that the host has set.
#pragma once

#include "platform/text.h"

namespace quro_data {

/// Mode 1 encrypts under the second secret, with a new IV each time. Mode 0 encrypts under the
/// first one, and equal texts give equal results.
class IDataProtector {
 public:
  virtual bool ProtectSensitiveData(const Welm::CStringT& text, Welm::CStringT& out, int mode) = 0;
  virtual bool ProtectData(const Welm::CStringT& text, Welm::CStringT& out, int mode) = 0;
  virtual bool UnprotectData(const Welm::CStringT& text, Welm::CStringT& out, int mode) = 0;

  /// Asks for the second secret, so only mode 1 can be true; IsKeyReady asks for the first.
  virtual bool HasProtectionKey(int mode) = 0;
  virtual const Welm::CStringT& GetKeyFingerprint() = 0;

  /// An empty first secret ends mode 0; an empty second one changes nothing.
  virtual bool SetProtectionSecrets(const Welm::CStringT& secret,
                                    const Welm::CStringT& secondSecret) = 0;
  virtual bool IsKeyReady() = 0;

  /// Texts of the local database, in modes 0 (hidden from a glance) and 1 (as above).
  virtual bool EncodeLocalData(const Welm::CStringT& text, Welm::CStringT& out, int mode) = 0;
  virtual bool DecodeLocalData(const Welm::CStringT& text, Welm::CStringT& out, int mode) = 0;

 protected:
  ~IDataProtector() = default;
};

}  // namespace quro_data
