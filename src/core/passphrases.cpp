#include "core/passphrases.h"

#include <algorithm>

#include "platform/stores.h"

int32_t CLocaldbPassphraseMgr::FindPassphrase(const DatabaseKey& key, Passphrases& passphrases) {
  if (m_hasCurrent) passphrases.current = m_current;
  if (key.database.empty()) return kNoDatabase;
  if (key.type.empty()) return kNoType;
  if (key.type == "mail" && key.extra.empty()) return kNoExtraKey;

  auto* const store = Welm::GetQuroAppPropDataApi<IPassphraseStore>();
  if (!store) return kNoStore;
  const Welm::CStringT value = store->Read(key);
  const size_t end = value.find(';');
  if (end == value.npos) return kNothingStored;
  const Welm::CStringT id = value.substr(0, end);
  const auto entry = std::ranges::find(m_entries, id, &quro_data::PassphraseEntry::id);
  if (entry == m_entries.end()) return kUnknownEntry;
  passphrases.found = *entry;
  return kFound;
}

int32_t CLocaldbPassphraseMgr::SavePassphraseKey(const DatabaseKey& key,
                                                 const Welm::CStringT& value) {
  auto* const store = Welm::GetQuroAppPropDataApi<IPassphraseStore>();
  if (!store) return 0;
  return store->Read(key).empty() ? store->Add(key, value) : store->Update(key, value);
}
