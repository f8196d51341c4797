#include "areas/phone/phone_service.h"
#include "crypto/crypto_util_imp.h"
#include "crypto/encodings.h"
#include "httprequest/transfer_log.h"
#include "platform/log.h"
#include "platform/numbers.h"
#include "platform/time.h"

/// The address and the server's time, encrypted under that key (Base64); the result is Base64, too.
/// Empty without an address or a key.
Welm::CStringT PBXWebService::SetEncryptIPInfo(const Text& realIp, const Text& key) {
  using NV_webservice::httprequest::TruncateHalfForLog;
  Welm::Log(Welm::LogLevel::Info, "[SetEncryptIPInfo] real_ip: ", TruncateHalfForLog(realIp));
  std::string keyBytes;
  size_t padding = 0;
  if (realIp.empty() || !crypto::FromPaddedBase64(key, keyBytes, padding)) return {};

  const Text time = Welm::Int64ToStringEx(Welm::Time::MM_Now().ToTimeTInMS());
  Text encrypted, iv;  // which stands in front of the encrypted text
  NV_webservice::QuroCryptoUtilImp crypto;
  if (!crypto.AES256_Encode(time + "-" + realIp, keyBytes, encrypted, iv, 0,
                            Welm::EncryptAlg::Gcm)) {
    return {};
  }
  const Text output = crypto::ToBase64(encrypted);
  Welm::Log(Welm::LogLevel::Info, "SetEncryptIPInfo timestamp: ", time,
            " ,output: ", TruncateHalfForLog(output));
  return output;
}
