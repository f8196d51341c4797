#include "core/identity.h"

#include <openssl/obj_mac.h>
#include <sys/wait.h>
#include <unistd.h>

#include "client_data.h"
#include "crypto/core/hashes.h"
#include "crypto/encodings.h"
#include "crypto/qm_noti_ecies/qm_noti_ecies.h"
#include "platform/stores.h"
#include "tests/support/started_host.h"
#include "web_service_host_app.h"

namespace {

using Identity = StartedHost;

Welm::CStringT Stored(const char* key) {
  return Welm::GetQuroAppPropDataApi()->Read(key);
}

int CountParts(const Welm::CStringT& text) {
  return int(std::count(text.begin(), text.end(), ';')) + 1;
}

}  // namespace

TEST_F(Identity, OutlivesTheProcess) {
  SetMachineId("m1");
  const Welm::CStringT device = ClientIdentity().GetDeviceID();
  const Welm::CStringT id = ClientIdentity().GetClientId2();
  const Welm::CStringT guid = GetClientGUID(nullptr);
  EXPECT_EQ(device.size(), 44u);
  EXPECT_EQ(CountParts(id), 4);
  EXPECT_TRUE(id.starts_with("1;"));
  EXPECT_EQ(id.substr(id.rfind(';') + 1), device);

  SetMachineId("changed");
  Start();
  EXPECT_EQ(ClientIdentity().GetDeviceID(), device);
  EXPECT_EQ(ClientIdentity().GetClientId2(), id);
  EXPECT_EQ(ClientIdentity().GetClientGUID(nullptr), guid);
  EXPECT_EQ(Stored("com.quro.client.did"), device);

  struct : INVWebServiceHostApp {
    Welm::CStringT GetClientGUID() override { return "{H 1}"; }
  } host;
  EXPECT_EQ(GetEscapedClientGUID(&host), "%7BH%201%7D");
  EXPECT_EQ(Stored("com.quro.client.GUID"), guid);
}

TEST_F(Identity, NeedsNeitherFingerprintNorStore) {
  ClientIdentity identity;
  EXPECT_EQ(identity.GetDeviceID().size(), 44u);
  EXPECT_EQ(CountParts(identity.GetClientId2()), 3);

  Welm::StartHost({});
  ClientIdentity unstored;
  const Welm::CStringT device = unstored.GetDeviceID();
  EXPECT_EQ(device.size(), 44u);
  EXPECT_EQ(unstored.GetDeviceID(), device);
  EXPECT_NE(GetClientGUID(nullptr), GetClientGUID(nullptr));
}

TEST_F(Identity, IsTheSameForProcessesThatStartTogether) {
  for (int round = 0; round < 5; ++round) {
    for (const char* key : {"com.quro.client.did", "com.quro.client.GUID"}) {
      Welm::GetQuroAppPropDataApi()->Remove(key);
    }
    int pipes[2];
    ASSERT_EQ(pipe(pipes), 0);
    const pid_t child = fork();
    const Welm::CStringT own = ClientIdentity().GetDeviceID() + GetClientGUID(nullptr);
    if (child == 0) {
      const bool isWritten = write(pipes[1], own.data(), own.size()) == ssize_t(own.size());
      _exit(!isWritten);
    }
    std::string others(own.size(), ' ');
    ASSERT_EQ(read(pipes[0], others.data(), others.size()), ssize_t(others.size()));
    EXPECT_EQ(others, own);
    waitpid(child, nullptr, 0);
    close(pipes[0]);
    close(pipes[1]);
  }
}

TEST_F(Identity, TellsWhichServerKeyItHas) {
  struct : IServerKeyStore {
    Welm::CStringT GetServerKey() override { return key; }
    Welm::CStringT key;
  } keys;
  struct : IPassphraseStore {
    Welm::CStringT GetServerKeyVersions() override { return "1,2"; }
    Welm::CStringT Read(const DatabaseKey&) override { return {}; }
    int32_t Add(const DatabaseKey&, const Welm::CStringT&) override { return 0; }
    int32_t Update(const DatabaseKey&, const Welm::CStringT&) override { return 0; }
  } versions;
  ClientIdentity identity;
  identity.UpdateServerKeyInfo();
  EXPECT_EQ(identity.GetClientSecretId(), "");

  Welm::SetQuroAppPropData(IPassphraseStore::kClientDataKind, &versions);
  identity.UpdateServerKeyInfo();
  EXPECT_EQ(identity.GetServerKeyVersions(), "1,2");
  EXPECT_EQ(identity.GetClientSecretId(),
            "528c1be1fd06c54ece7de3f4d7e5b1e6ae584b9e28e77ceaa7ad451f0d1d7e0e");
  keys.key = "k";
  Welm::SetQuroAppPropData(IServerKeyStore::kClientDataKind, &keys);
  identity.UpdateServerKeyInfo();
  EXPECT_EQ(identity.GetClientSecretId(), crypto::ToHex(crypto::Sha256("qm-secretk")));
  Welm::SetQuroAppPropData(IPassphraseStore::kClientDataKind, nullptr);
  Welm::SetQuroAppPropData(IServerKeyStore::kClientDataKind, nullptr);
}

TEST_F(Identity, IsSealedAnewEachTime) {
  char privateKey[512], publicKey[512];
  size_t privateLength = sizeof privateKey, publicLength = sizeof publicKey;
  ASSERT_EQ(ecies_gen_ec_key_str(NID_X9_62_prime256v1, privateKey, &privateLength, publicKey,
                                 &publicLength),
            0);
  const Welm::CStringT key(publicKey, publicLength);
  ClientIdentity identity;
  const Welm::CStringT sealed = identity.SealClientId2(key);
  EXPECT_TRUE(sealed.starts_with("1;" + key + ";"));
  EXPECT_EQ(CountParts(sealed), 5);
  std::string bytes;
  ASSERT_TRUE(crypto::FromBase64(std::string_view(sealed).substr(sealed.rfind(';') + 1), bytes));
  EXPECT_EQ(bytes.size(), identity.GetClientId2().size() + 16);
  EXPECT_NE(identity.SealClientId2(key), sealed);
  EXPECT_EQ(identity.SealClientId2("no key"), "");
}
