// What the example host knows about its client, kept in memory.
#pragma once

#include <map>

#include "client_data.h"
#include "platform/stores.h"

class ClientStores : IAccountStore, IServerKeyStore, IPassphraseStore {
 public:
  ClientStores() {
    Put<IAccountStore>(this);
    Put<IServerKeyStore>(this);
    Put<IPassphraseStore>(this);
  }
  ~ClientStores() override {
    Put<IAccountStore>(nullptr);
    Put<IServerKeyStore>(nullptr);
    Put<IPassphraseStore>(nullptr);
  }

 private:
  template <class Store>
  static void Put(Store* store) {
    Welm::SetQuroAppPropData(Store::kClientDataKind, store);
  }

  Welm::CStringT GetAccountKey() override { return "example-account"; }
  Welm::CStringT GetServerKey() override { return {}; }
  Welm::CStringT GetServerKeyVersions() override { return {}; }

  Welm::CStringT Read(const DatabaseKey& key) override { return m_passphrases[key]; }
  int32_t Add(const DatabaseKey& key, const Welm::CStringT& value) override {
    m_passphrases[key] = value;
    return 1;
  }
  int32_t Update(const DatabaseKey& key, const Welm::CStringT& value) override {
    return Add(key, value);
  }

  std::map<DatabaseKey, Welm::CStringT> m_passphrases;
};
