// The receiving side, as a server has it: written from the formats, with nothing of the sender.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

class EciesReceiver {
 public:
  /// Takes the private key text of the receiver.
  explicit EciesReceiver(const std::string& privateKeyText);
  ~EciesReceiver();
  EciesReceiver(const EciesReceiver&) = delete;

  /// What a full message holds; nothing when its seal or the sender's signature doesn't fit.
  std::optional<std::string> OpenMessage(const std::string& message,
                                         const std::string& senderPublicKeyText) const;

  /// `ephemeralText` is the key text as it travels in a header.
  std::optional<std::string> OpenBare(const std::string& sealed, const std::string& ephemeralText,
                                      const std::string& iv, const std::string& aad) const;

 private:
  std::string SymmetricKey(void* ephemeralKey) const;
  std::string OwnPoint() const;

  void* m_key;
};
