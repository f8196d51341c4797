// Certificate authorities, and people whom they have given a certificate.
#pragma once

#include <string>

#include "crypto/crypto_util_imp.h"

constexpr char kPassPhrase[] = "open sesame";

/// The names that the tests' deployment expects authorities to have.
constexpr char kIssuer[] = "*.chat.example", kGovernmentIssuer[] = "*.gov.example";
void SetPeerDeployment();

/// Made by the openssl command. Two authorities of one name have different keys.
struct Authority {
  explicit Authority(const std::string& name = kIssuer, const Authority* above = nullptr);

  std::string key;          // PEM under the pass phrase
  std::string certificate;  // PEM

  /// A certificate for the request, as PEM.
  Welm::CStringT Issue(const Welm::CStringT& request) const;
};

/// The text between the marker lines, on one line or as it stands there.
std::string OneLine(std::string pem);
std::string Body(const std::string& pem);

/// Someone with key and certificate.
struct Person {
  Person(const Authority& authority, Welm::CStringT name, int keyKind = 1);

  /// Makes the crypto utility his own.
  void Load(NV_webservice::QuroCryptoUtilImp& util, const std::string& trusted) const;

  Welm::CStringT identity, certificate, key, request;
  int kind;
};
