// The passphrases of the signed-in account, which protect the local databases.
#pragma once

#include <cstdint>
#include <vector>

#include "client_data.h"

namespace quro_data {

struct PassphraseEntry {
  Welm::CStringT id;
  Welm::CSensitiveStringT passphrase;
};

class LocaldbPassphraseMgr {
 public:
  using DatabaseKey = IPassphraseStore::DatabaseKey;

  enum Result : int32_t {
    kFound = 0,
    kNoDatabase = 1,  // the key lacks something
    kNoType = 2,
    kNoExtraKey = 3,
    kNothingStored = 4,
    kUnknownEntry = 5,  // the account hasn't got the passphrase any more
    kNoStore = 6,
  };
  struct Passphrases {
    PassphraseEntry current;  // for new databases; empty when the account has none
    PassphraseEntry found;
  };
  struct PassphraseInfo {
    PassphraseEntry current;
    std::vector<PassphraseEntry> entries;
  };

  /// Which passphrase opens that database. The current one is given in any case.
  virtual int32_t FindPassphrase(const DatabaseKey& key, Passphrases& passphrases) = 0;
  /// The value begins with the id of the entry that protects the database, and ";".
  virtual int32_t SavePassphraseKey(const DatabaseKey& key, const Welm::CStringT& value) = 0;
  virtual PassphraseInfo GetPassphraseInfo() = 0;

 protected:
  ~LocaldbPassphraseMgr() = default;
};

}  // namespace quro_data
