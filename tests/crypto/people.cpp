#include "tests/crypto/people.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "platform/deployment.h"
#include "tests/crypto/openssl_command.h"

using NV_webservice::QuroCryptoUtilImp;
using Welm::CStringT;

void SetPeerDeployment() {
  Welm::SetDeploymentForTesting(
      std::string(
          R"({"peer_certificates": {"government_domain": "xmpp.gov.example", "issuer": ")") +
      kIssuer + R"(", "government_issuer": ")" + kGovernmentIssuer + "\"}}");
}

Authority::Authority(const std::string& name, const Authority* above) {
  OpensslCommand openssl;
  const std::string pass = std::string(" -passout 'pass:") + kPassPhrase + "'";
  std::string signedBy;
  if (above) {
    openssl.Put("above.key", above->key);
    openssl.Put("above.pem", above->certificate);
    signedBy = std::string(" -CA above.pem -CAkey above.key -passin 'pass:") + kPassPhrase + "'";
  }
  EXPECT_TRUE(
      openssl.Run("req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-521 -days 3650 "
                  "-addext keyUsage=keyCertSign -keyout key -out pem -subj '/CN=" +
                  name + "'" + pass + signedBy))
      << openssl.output;
  key = openssl.Get("key");
  certificate = openssl.Get("pem");
}

CStringT Authority::Issue(const CStringT& request) const {
  CStringT issued;
  EXPECT_TRUE(QuroCryptoUtilImp().SignCSR(key, kPassPhrase, request, certificate, issued));
  return issued;
}

std::string Body(const std::string& pem) {
  const size_t start = pem.find('\n') + 1;
  return pem.substr(start, pem.rfind("\n-----END") - start);
}

std::string OneLine(std::string pem) {
  pem = Body(pem);
  std::erase(pem, '\n');
  return pem;
}

Person::Person(const Authority& authority, CStringT name, int keyKind)
    : identity(std::move(name)), kind(keyKind) {
  EXPECT_TRUE(
      QuroCryptoUtilImp().GenerateKeyPairAndCSR(keyKind, identity, kPassPhrase, request, key));
  certificate = OneLine(authority.Issue(request));
}

void Person::Load(QuroCryptoUtilImp& util, const std::string& trusted) const {
  bool expiring = true;
  EXPECT_TRUE(util.InitCertContext(kind, {trusted}));
  EXPECT_TRUE(util.LoadLocalCertAndKey(certificate, key, kPassPhrase, expiring));
  EXPECT_FALSE(expiring);
}
