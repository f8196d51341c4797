// What the host keeps for the client beside plain texts: one store for each kind of data. Each is
// found with Welm::GetQuroAppPropDataApi and may be missing.
#pragma once

#include <cstdint>
#include <vector>

#include "cert_item.h"
#include "platform/text.h"

/// What the host knows beside these stores; found with Welm::GetQuroCommonInterface.
class IQuroClientData {
 public:
  static constexpr const char* kClassId = "qurous.class.IQuroClientData";
  virtual ~IQuroClientData() = default;

  /// Those of servers that the user has accepted for good.
  virtual std::vector<CertItem> GetAcceptedCertificates() = 0;
  virtual void AddAcceptedCertificate(const CertItem& item) = 0;
};

/// The account that is signed in on this device.
class IAccountStore {
 public:
  static constexpr int kClientDataKind = 1;
  virtual ~IAccountStore() = default;

  /// A text that differs between accounts; empty when nobody is signed in.
  virtual Welm::CStringT GetAccountKey() = 0;
  virtual Welm::CStringT GetUserId() { return {}; }
  /// How the user has signed in (see UserRecord_s); 102: nobody has. Nothing depends on it so far.
  virtual int32_t GetAccountKind() { return 102; }

  // Of the key service of end-to-end encryption.
  virtual Welm::CSensitiveStringT GetKeyServiceToken() { return {}; }
  virtual Welm::CSensitiveStringT GetKeyServiceRefreshToken() { return {}; }
};

/// The key by which servers recognise this client.
class IServerKeyStore {
 public:
  static constexpr int kClientDataKind = 11;
  virtual ~IServerKeyStore() = default;

  virtual Welm::CStringT GetServerKey() = 0;
};

/// Which passphrase protects which local database.
class IPassphraseStore {
 public:
  static constexpr int kClientDataKind = 20;
  virtual ~IPassphraseStore() = default;

  struct DatabaseKey {
    Welm::CStringT database;
    Welm::CStringT type;   // such as "mail"
    Welm::CStringT extra;  // the type "mail" needs one
    auto operator<=>(const DatabaseKey&) const = default;
  };

  /// The versions of all keys in use, as servers want to hear them.
  virtual Welm::CStringT GetServerKeyVersions() = 0;

  /// Empty when nothing is stored.
  virtual Welm::CStringT Read(const DatabaseKey& key) = 0;
  virtual int32_t Add(const DatabaseKey& key, const Welm::CStringT& value) = 0;
  virtual int32_t Update(const DatabaseKey& key, const Welm::CStringT& value) = 0;
};
