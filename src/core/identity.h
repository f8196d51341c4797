// By what servers recognise this installation of the client. The values outlive the process.
#pragma once

#include "platform/text.h"

class INVWebServiceHostApp;

/// The one that the host holds, or else the stored one. The host may be null.
Welm::CStringT GetClientGUID(INVWebServiceHostApp* host);
/// The same for a URL.
Welm::CStringT GetEscapedClientGUID(INVWebServiceHostApp* host);

/// The key for which the notification service wants client ids to be sealed; another part of the
/// client stores it.
Welm::CStringT ReadTnsPublicKey();

class ClientIdentity {
 public:
  /// Like the function above, but the stored one is read only once.
  Welm::CStringT GetClientGUID(INVWebServiceHostApp* host);
  const Welm::CStringT& GetDeviceID();
  /// When this installation was first seen, a random part, and the machine's fingerprint if it has
  /// one, between semicolons.
  const Welm::CStringT& GetClientId2();
  /// The same, sealed for the holder of the key: another text each time. Empty when that fails.
  Welm::CStringT SealClientId2(const Welm::CStringT& publicKey);

  /// Reads the next two from the host's stores.
  void UpdateServerKeyInfo();
  const Welm::CStringT& GetServerKeyVersions() const { return m_serverKeyVersions; }
  const Welm::CStringT& GetClientSecretId() const { return m_clientSecretId; }

 private:
  const Welm::CStringT& GetFingerprint();

  Welm::CStringT m_storedGuid;
  Welm::CStringT m_fingerprint;
  Welm::CStringT m_deviceId;
  Welm::CStringT m_clientId2;
  Welm::CStringT m_serverKeyVersions;
  Welm::CStringT m_clientSecretId;
};
