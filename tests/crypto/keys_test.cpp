// Keys, signatures and certificates, with the openssl command on the other side.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <pty.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "crypto/crypto_util_imp.h"
#include "platform/time.h"
#include "tests/crypto/openssl_command.h"
#include "tests/crypto/people.h"

using NV_webservice::QuroCryptoUtilImp;
using testing::HasSubstr;
using Welm::CStringT;
using Welm::Time;
using Welm::TimeDelta;

class Keys : public testing::Test {
 protected:
  void TearDown() override { Time::SetClockForTesting({}); }

  /// The public point of a key, as the last bytes of its DER form.
  std::string Point(const std::string& keyFile, size_t length) {
    EXPECT_TRUE(m_openssl.Run("pkey -in " + keyFile + " -pubout -outform DER -out point"));
    const std::string der = m_openssl.Get("point");
    return der.substr(der.size() - length);
  }

  OpensslCommand m_openssl;
  QuroCryptoUtilImp m_util;
};

TEST_F(Keys, SignaturesBothWays) {
  struct {
    int kind;
    std::string make, derForm;
    size_t pointLength;
  } const cases[] = {
      {1, "ecparam -name secp521r1 -genkey -noout -out key", "ec -no_public", 133},
      {2, "genrsa -out key 2048", "rsa -traditional", 0},
      {3, "ecparam -name prime256v1 -genkey -noout -out key", "ec", 65},
  };
  m_openssl.Put("data", "signed data");
  for (const auto& c : cases) {
    ASSERT_TRUE(m_openssl.Run(c.make) && m_openssl.Run("pkey -in key -pubout -out public"));
    ASSERT_TRUE(m_openssl.Run(c.derForm + " -in key -outform DER -out key.der"));
    std::string publicKey;
    if (c.kind == 2) {
      ASSERT_TRUE(m_openssl.Run("pkey -in key -pubout -outform DER -out public.der"));
      publicKey = m_openssl.Get("public.der");
    } else {
      publicKey = Point("key", c.pointLength);
    }

    ASSERT_TRUE(m_openssl.Run("dgst -sha256 -sign key -out signature data"));
    const CStringT signature = m_openssl.Get("signature");
    EXPECT_TRUE(m_util.VerifySignature("signed data", signature, publicKey, c.kind));
    EXPECT_FALSE(m_util.VerifySignature("signed Data", signature, publicKey, c.kind));
    for (const int wrongKind : {0, 1, 2, 3, 4}) {
      if (wrongKind == c.kind) continue;
      EXPECT_FALSE(m_util.VerifySignature("signed data", signature, publicKey, wrongKind));
    }

    CStringT made;
    EXPECT_EQ(m_util.SignData("data", m_openssl.Get("key.der"), 1, made), c.kind == 1);
    const bool canSign = c.kind != 3;
    ASSERT_EQ(m_util.SignData("signed data", m_openssl.Get("key.der"), c.kind, made), canSign);
    if (!canSign) continue;
    m_openssl.Put("signature", made);
    EXPECT_TRUE(m_openssl.Run("dgst -sha256 -verify public -signature signature data"))
        << c.kind << m_openssl.output;
  }
}

TEST_F(Keys, AKeyMayLeaveItsCurveOut) {
  ASSERT_TRUE(m_openssl.Run("ecparam -name secp521r1 -genkey -noout -out key") &&
              m_openssl.Run("ec -in key -no_public -outform DER -out der"));
  const std::string der = m_openssl.Get("der");
  const std::string number = der.substr(der.find(std::string("\x04\x42", 2)), 68);
  CStringT signature;
  ASSERT_TRUE(m_util.SignData("data", Hex("3047020101") + number, 1, signature));
  EXPECT_TRUE(m_util.VerifySignature("data", signature, Point("key", 133), 1));
}

TEST_F(Keys, RequestsAndKeysAreReadable) {
  for (const int kind : {1, 2}) {
    CStringT request, key;
    ASSERT_TRUE(m_util.GenerateKeyPairAndCSR(kind, "alice@x", kPassPhrase, request, key));
    m_openssl.Put("request", request);
    m_openssl.Put("key", key);
    ASSERT_TRUE(m_openssl.Run("req -in request -verify -noout -subject -nameopt oneline"));
    EXPECT_THAT(m_openssl.output, HasSubstr("subject=C = US, O = QURO, CN = alice@x"));
    EXPECT_THAT(key, HasSubstr("BEGIN ENCRYPTED PRIVATE KEY"));
    EXPECT_FALSE(m_openssl.Run("pkey -in key -noout -passin pass:wrong"));
    ASSERT_TRUE(m_openssl.Run("pkey -in key -noout -text -passin 'pass:open sesame'"));
    EXPECT_THAT(m_openssl.output, HasSubstr(kind == 1 ? "secp521r1" : "2048 bit"));
  }
  CStringT request, key;
  EXPECT_FALSE(m_util.GenerateKeyPairAndCSR(3, "alice@x", kPassPhrase, request, key));
  EXPECT_FALSE(m_util.GenerateKeyPairAndCSR(1, "alice@x", "", request, key));
  EXPECT_FALSE(m_util.GenerateKeyPairAndCSR(1, "alice@x", CStringT(1025, 'p'), request, key));
}

TEST_F(Keys, IssuedCertificates) {
  const Authority authority;
  ASSERT_TRUE(
      m_openssl.Run("req -newkey rsa:2048 -noenc -keyout key -out request "
                    "-subj '/C=US/O=QURO/CN=bob@x'"));
  const CStringT request = m_openssl.Get("request");
  Time::SetClockForTesting([] { return Time::FromTimeT(1800000000); });
  m_openssl.Put("issued", authority.Issue(request));
  m_openssl.Put("authority", authority.certificate);

  EXPECT_TRUE(m_openssl.Run("verify -attime 1800000001 -CAfile authority issued"))
      << m_openssl.output;
  ASSERT_TRUE(m_openssl.Run("x509 -in issued -noout -text -nameopt oneline"));
  for (const char* expected :
       {"Version: 3", "Not Before: Jan 15 08:00:00 2027 GMT",
        "Not After : Jan 15 08:00:00 2028 GMT", "Subject: C = US, O = QURO, CN = bob@x",
        "Basic Constraints: critical\n                CA:FALSE\n"
        "            X509v3 Key Usage: critical\n                Digital Signature, Non "
        "Repudiation, Key Encipherment, Data Encipherment, Key Agreement\n"
        "            X509v3 Subject Key Identifier: \n"}) {
    EXPECT_THAT(m_openssl.output, HasSubstr(expected));
  }

  // A request that somebody changed after signing it.
  std::string changed = OneLine(request);
  changed[changed.size() - 20] ^= 1;
  CStringT issued;
  EXPECT_FALSE(m_util.SignCSR(
      authority.key, kPassPhrase,
      "-----BEGIN CERTIFICATE REQUEST-----\n" + changed + "\n-----END CERTIFICATE REQUEST-----\n",
      authority.certificate, issued));
  for (const CStringT& wrong : {CStringT("wrong"), CStringT(5000, 'x')}) {
    EXPECT_FALSE(m_util.SignCSR(authority.key, wrong, request, authority.certificate, issued));
  }
}

TEST_F(Keys, CertificatesAndKeysOfTheCommand) {
  const Authority authority;
  const Person alice(authority, "alice@x");
  m_openssl.Put("request", alice.request);
  m_openssl.Put("authority", authority.certificate);
  m_openssl.Put("authority.key", authority.key);
  m_openssl.Put("key", alice.key);
  const std::string pass = " -passin 'pass:open sesame'", newPass = " -passout pass:new";
  ASSERT_TRUE(
      m_openssl.Run("x509 -req -days 30 -in request -CA authority -CAkey authority.key "
                    "-CAcreateserial -out issued" +
                    pass));
  for (const char* form : {"pkey -aes256", "pkey -traditional -aes128"}) {
    ASSERT_TRUE(m_openssl.Run(form + std::string(" -in key -out new.key") + pass + newPass));
    QuroCryptoUtilImp util;
    bool expiring = true;
    ASSERT_TRUE(util.InitCertContext(1, {authority.certificate}));
    EXPECT_TRUE(util.LoadLocalCertAndKey(OneLine(m_openssl.Get("issued")), m_openssl.Get("new.key"),
                                         "new", expiring))
        << form;
  }
}

TEST_F(Keys, TheContextAndItsStates) {
  const Authority authority;
  const Person alice(authority, "alice@x");
  bool expiring = true;
  const auto load = [&] {
    return m_util.LoadLocalCertAndKey(alice.certificate, alice.key, kPassPhrase, expiring);
  };
  EXPECT_FALSE(load()) << "there is no context";
  EXPECT_FALSE(m_util.InitCertContext(1, {authority.certificate, "no certificate"}));
  EXPECT_FALSE(m_util.InitCertContext(1, {authority.certificate})) << "the context stays";
  EXPECT_TRUE(m_util.ReleaseCertContext());
  EXPECT_TRUE(m_util.ReleaseCertContext());

  // A certificate lives for 365 days. In its last one it is refused, and the context stays empty.
  ASSERT_TRUE(m_util.InitCertContext(1, {authority.certificate}));
  const Time issued = Time::Now();
  const auto hoursBeforeTheEnd = [&](int hours) {
    const Time now = issued + TimeDelta::FromSeconds((365 * 24 - hours) * 3600);
    Time::SetClockForTesting([now] { return now; });
  };
  hoursBeforeTheEnd(23);
  EXPECT_FALSE(load());
  EXPECT_TRUE(expiring);
  hoursBeforeTheEnd(25);
  EXPECT_TRUE(load());
  EXPECT_FALSE(expiring);
  EXPECT_FALSE(load()) << "a second time";
  EXPECT_FALSE(expiring);
}

TEST_F(Keys, NobodyIsAskedForAPassPhrase) {
  const Authority authority;
  const Person alice(authority, "alice@x");
  // With a terminal of its own, so that there would be somebody to ask.
  int terminal = -1;
  const pid_t child = forkpty(&terminal, nullptr, nullptr, nullptr);
  if (child == 0) {
    QuroCryptoUtilImp util;
    CStringT out;
    bool expiring = false;
    const CStringT encryptedBody =
        "Proc-Type: 4,ENCRYPTED\nDEK-Info: AES-256-CBC,00112233445566778899AABBCCDDEEFF\n\n" +
        Body(authority.certificate);
    const std::string encryptedPem =
        "-----BEGIN CERTIFICATE-----\n" + encryptedBody + "\n-----END CERTIFICATE-----\n";
    bool any = util.SignCSR(alice.key, "", alice.request, authority.certificate, out);
    any |= util.SignCSR(authority.key, kPassPhrase, alice.request, encryptedPem, out);
    any |= util.InitCertContext(1, {encryptedPem});
    any |= util.LoadLocalCertAndKey(encryptedBody, alice.key, "", expiring);
    _exit(any ? 1 : 0);
  }
  // Ends with the child, or with the first word that it says. It would then wait for an answer.
  char asked[256];
  const ssize_t length = read(terminal, asked, sizeof asked);
  if (length > 0) kill(child, SIGKILL);
  int status = -1;
  waitpid(child, &status, 0);
  close(terminal);
  EXPECT_EQ(status, 0);
  EXPECT_LE(length, 0) << std::string(asked, std::max<ssize_t>(length, 0));
}
