#include "core/identity.h"

#include <memory>

#include "client_data.h"
#include "crypto/core/hashes.h"
#include "crypto/encodings.h"
#include "crypto/qm_noti_ecies/qm_noti_ecies.h"
#include "platform/deployment.h"
#include "platform/guid.h"
#include "platform/machine.h"
#include "platform/numbers.h"
#include "platform/stores.h"
#include "platform/time.h"
#include "web_service_host_app.h"

namespace {

Welm::CStringT HashText(const Welm::CStringT& text) {
  return crypto::ToBase64(crypto::Sha256(text));
}

/// The stored value, which all processes of the client share. One that can't be stored lasts as
/// long as its caller keeps it.
Welm::CStringT ReadOrMake(const char* key, const std::function<Welm::CStringT()>& make) {
  auto* const store = Welm::GetQuroAppPropDataApi();
  const Welm::CStringT value =
      store ? store->ReadOrMake(key, Welm::kQuroChatSection, make) : Welm::CStringT();
  return value.empty() ? make() : value;
}

Welm::CStringT NewClientId2() {
  return "1;" + Welm::Int64ToStringEx(Welm::Time::Now().ToTimeTInMS()) + ";" +
         Welm::WelmGUID().GetStr();
}

struct FreeCipher {
  void operator()(ecies_cipher_ctx* cipher) const { ecies_cipher_ctx_destroy(cipher, 1); }
};

}  // namespace

Welm::CStringT GetClientGUID(INVWebServiceHostApp* host) {
  const Welm::CStringT guid = host ? host->GetClientGUID() : Welm::CStringT();
  if (!guid.empty()) return guid;
  return ReadOrMake("com.quro.client.GUID", [] { return Welm::WelmGUID().GetStr(); });
}

Welm::CStringT GetEscapedClientGUID(INVWebServiceHostApp* host) {
  return crypto::UrlEscape(GetClientGUID(host));
}

Welm::CStringT ReadTnsPublicKey() {
  auto* const store = Welm::GetQuroAppPropDataApi();
  return store ? store->Read("com.quro.client.tns.pubkey") : Welm::CStringT();
}

Welm::CStringT ClientIdentity::GetClientGUID(INVWebServiceHostApp* host) {
  const Welm::CStringT guid = host ? host->GetClientGUID() : Welm::CStringT();
  if (!guid.empty()) return guid;
  if (m_storedGuid.empty()) m_storedGuid = ::GetClientGUID(nullptr);
  return m_storedGuid;
}

const Welm::CStringT& ClientIdentity::GetFingerprint() {
  Welm::CStringT machine;
  if (m_fingerprint.empty()) {
    m_fingerprint = ReadOrMake("com.quro.client.fingerpring", [&] {
      const bool isKnown = Welm::GetHardwareFingerprint(machine) && !machine.empty();
      return isKnown ? HashText(machine) : Welm::CStringT();
    });
  }
  return m_fingerprint;
}

const Welm::CStringT& ClientIdentity::GetDeviceID() {
  if (m_deviceId.empty()) {
    const Welm::CStringT& fingerprint = GetFingerprint();
    m_deviceId = ReadOrMake("com.quro.client.did", [&] {
      return fingerprint.empty() ? HashText(NewClientId2()) : fingerprint;
    });
  }
  return m_deviceId;
}

const Welm::CStringT& ClientIdentity::GetClientId2() {
  if (m_clientId2.empty()) {
    const Welm::CStringT& fingerprint = GetFingerprint();
    m_clientId2 = ReadOrMake("com.quro.client.cid2", [&] {
      return fingerprint.empty() ? NewClientId2() : NewClientId2() + ";" + fingerprint;
    });
  }
  return m_clientId2;
}

Welm::CStringT ClientIdentity::SealClientId2(const Welm::CStringT& publicKey) {
  constexpr uint8_t kVersion = 1;
  const Welm::CStringT& id = GetClientId2();
  const std::unique_ptr<ecies_cipher_ctx, FreeCipher> cipher(ecies_cipher_ctx_new(0));
  if (!cipher) return {};
  size_t length = id.size();
  const uint8_t* const sealed =
      ecies_encode_cid2(cipher.get(), kVersion, publicKey.data(), publicKey.size(),
                        reinterpret_cast<const uint8_t*>(id.data()), &length);
  if (!sealed) return {};

  const auto encode = [](const uint8_t* bytes, size_t count) {
    return crypto::ToBase64({reinterpret_cast<const char*>(bytes), count});
  };
  const std::string_view ephemeralKey(cipher->ephemeral_text, cipher->ephemeral_text_length);
  return "1;" + publicKey + ";" + encode(cipher->iv, cipher->iv_length) + ";" + ephemeralKey + ";" +
         encode(sealed, length);
}

void ClientIdentity::UpdateServerKeyInfo() {
  auto* const versions = Welm::GetQuroAppPropDataApi<IPassphraseStore>();
  if (!versions) return;
  m_serverKeyVersions = versions->GetServerKeyVersions();

  auto* const keys = Welm::GetQuroAppPropDataApi<IServerKeyStore>();
  const Welm::CStringT key = keys ? keys->GetServerKey() : Welm::CStringT();
  const Welm::CStringT label = Welm::DeploymentText("identity", "client_secret_label");
  m_clientSecretId = crypto::ToHex(crypto::Sha256(label + key));
}
