// The half of the session keys that only the product's web server has: with it, a scripted service
// reads what clients have sealed, and seals its own answers.
#pragma once

#include <string>

#include "tests/support/http_message.h"

class SessionKeyPair {
 public:
  /// Short keys are made much faster, and do where nothing is secret.
  SessionKeyPair(int bits = 2048);

  /// The public half, as a deployment file has it.
  const std::string& Pem() const { return m_pem; }
  /// A deployment in which clients seal for this service. `deployment` is JSON, and keeps what else
  /// it says.
  std::string AddTo(const std::string& deployment) const;

  /// The key that the client has made, as it came with the request; empty without a good one.
  std::string KeyOf(const ReceivedRequest& request) const;
  /// A sealed field as the user has typed it.
  std::string Unseal(const ReceivedRequest& request, const std::string& field) const;
  /// A text for the one who has sent that request.
  std::string SealFor(const ReceivedRequest& request, const std::string& text) const;

 private:
  std::string m_privateKey, m_pem;
};
