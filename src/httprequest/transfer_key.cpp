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

}  // namespace

const Welm::CStringT& TransferKey::Get() {
  auto* store = m_text.empty() ? Welm::GetQuroAppPropDataApi() : nullptr;
  if (store) {
    const auto stored = store->ReadOrMake(kStoreKey, Welm::kQuroChatSection, MakeStoredKey);
    m_text = crypto::DecryptStored(stored);
  }
  return m_text;
}

}  // namespace NV_webservice::httprequest
