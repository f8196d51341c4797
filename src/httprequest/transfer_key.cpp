#include "httprequest/transfer_key.h"

#include "crypto/core/hashes.h"
#include "crypto/encodings.h"
#include "crypto/stored_text.h"
#include "platform/stores.h"

namespace NV_webservice::httprequest {
namespace {

constexpr size_t kLength = 32;
constexpr const char* kStoreKey = "com.quro.commuter.enc.key";

/// What is written to the store; empty when the system has no randomness to give.
Welm::CStringT MakeStoredKey() {
  std::string bytes;
  if (!crypto::RandomBytes(kLength, bytes)) return {};
  return crypto::EncryptStored(crypto::ToBase64(bytes).substr(0, kLength));
}

/// Empty when it can't be decrypted: what comes back then is longer than any key, and everybody
/// could read it in the store.
Welm::CStringT Decrypted(const Welm::CStringT& stored) {
  const Welm::CStringT text = crypto::DecryptStored(stored);
  return text.size() <= kLength ? text : Welm::CStringT();
}

}  // namespace

const Welm::CStringT& TransferKey::Get() {
  auto* store = m_text.empty() ? Welm::GetQuroAppPropDataApi() : nullptr;
  if (!store) return m_text;
  const auto stored = store->ReadOrMake(kStoreKey, Welm::kQuroChatSection, MakeStoredKey);
  m_text = Decrypted(stored);
  if (!m_text.empty() || stored.empty()) return m_text;

  // The device's own key is lost, or can't be read just now. Only in the first case a new one can
  // be made, and what was sealed with the old one is lost anyway.
  const Welm::CStringT fresh = MakeStoredKey();
  if (fresh.empty()) return m_text;
  m_text = Decrypted(stored);  // it may be readable again
  if (m_text.empty() && store->Write(kStoreKey, fresh)) m_text = Decrypted(fresh);
  return m_text;
}

}  // namespace NV_webservice::httprequest
