// uses: crypto test_support
// Chains of HMAC rounds against OpenSSL's own with a key that is prepared once, and sealing a log
// against the openssl command.
#define OPENSSL_SUPPRESS_DEPRECATED
#include <openssl/hmac.h>

#include <cstdlib>
#include <fstream>
#include <iostream>
#include <stdexcept>

#include "bench/pairs.h"
#include "crypto/core/hashes.h"
#include "crypto/crypto_util_imp.h"
#include "platform/deployment.h"
#include "tests/support/temp_folder.h"

namespace {

void Require(bool done, const char* what) {
  if (!done) throw std::runtime_error(what);
}

void MeasureChain() {
  constexpr int kRounds = 100'000;
  const std::string key(32, 'k'), start(32, 's');
  std::string chained, single = start;
  const double ratio = MedianRatio(
      15, [&] { Require(crypto::HmacChain(key, start, kRounds, chained), "no chain"); },
      [&] {
        single = start;
        const auto bytes = reinterpret_cast<unsigned char*>(single.data());
        HMAC_CTX* const context = HMAC_CTX_new();
        HMAC_Init_ex(context, key.data(), int(key.size()), EVP_sha256(), nullptr);
        for (int i = 0; i < kRounds; ++i) {
          HMAC_Init_ex(context, nullptr, 0, nullptr, nullptr);
          HMAC_Update(context, bytes, single.size());
          HMAC_Final(context, bytes, nullptr);
        }
        HMAC_CTX_free(context);
      });
  Require(chained == single, "the digests differ");
  std::cout << "A chain of " << kRounds << " rounds takes " << ratio
            << " of the time of OpenSSL's own (at most 1.05).\n";
}

void MeasureLogFile() {
  // Any key pair will do; only the public half is needed.
  Welm::SetDeploymentForTesting(
      R"({"log": {"public_key": "BAAmuj5CpTnhmbbuZN/vg9KsuVSl1zvxjQckvw9/nbDiF1cGT6YlucFREG5D)"
      R"(T72iRB0JYQ1vVB5Jxs6QcVg56YuaeQGUmn3F01GJFpH8BbYYwIoQBJ/wBhR8)"
      R"(x44ZJXoMvlHIKgMiKwDkeOlSOEZZHPFuHSOHEjL8M38pogTXjHPRca5frw=="}})");

  const TempFolder folder;
  const std::string log = folder / "log", sealed = folder / "sealed";
  const std::string line(1 << 20, 'x');
  std::ofstream file(log, std::ios::binary);
  for (int i = 0; i < 256; ++i) file << line;
  file.close();

  const std::string command = "openssl enc -aes-256-cbc -K 00 -iv 00 -in " + log + " -out " +
                              sealed + " 2>/dev/null && sync -d " + sealed;
  NV_webservice::QuroCryptoUtilImp util;
  const double ratio = MedianRatio(
      9,
      [&] {
        std::filesystem::remove(sealed);
        Require(util.EncryptLogFile(log, sealed), "the log could not be sealed");
      },
      [&] {
        std::filesystem::remove(sealed);
        Require(system(command.c_str()) == 0, "the command failed");
      });
  std::cout << "Sealing a log of 256 MiB takes " << ratio
            << " of the time of the openssl command and a sync (at most 1).\n";
}

}  // namespace

int main() {
  MeasureChain();
  MeasureLogFile();
}
