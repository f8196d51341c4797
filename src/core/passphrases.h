#pragma once

#include "localdb_passphrases.h"

class CLocaldbPassphraseMgr final : public quro_data::LocaldbPassphraseMgr {
 public:
  int32_t FindPassphrase(const DatabaseKey& key, Passphrases& passphrases) override;
  int32_t SavePassphraseKey(const DatabaseKey& key, const Welm::CStringT& value) override;
  PassphraseInfo GetPassphraseInfo() override { return {m_current, m_entries}; }

  // What the sign-in has brought.

  quro_data::PassphraseEntry m_current;
  std::vector<quro_data::PassphraseEntry> m_entries;  // in the server's order
  bool m_hasCurrent = false;
};
