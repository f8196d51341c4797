#include "areas/phone/ip_info.h"

#include "crypto/crypto_util_imp.h"
#include "crypto/encodings.h"
#include "httprequest/transfer_log.h"
#include "platform/log.h"
#include "platform/numbers.h"
#include "platform/time.h"

Welm::CStringT EncryptIPInfo(const Welm::CStringT& realIp, const Welm::CStringT& key) {
  using NV_webservice::httprequest::TruncateHalfForLog;
  Welm::Log(Welm::LogLevel::Info, "[SetEncryptIPInfo] real_ip: ", TruncateHalfForLog(realIp));
  std::string keyBytes;
  size_t padding = 0;
  if (realIp.empty() || !crypto::FromPaddedBase64(key, keyBytes, padding)) return {};

  const Welm::CStringT time = Welm::Int64ToStringEx(Welm::Time::MM_Now().ToTimeTInMS());
  Welm::CStringT encrypted, iv;  // which stands in front of the encrypted text
  NV_webservice::QuroCryptoUtilImp crypto;
  if (!crypto.AES256_Encode(time + "-" + realIp, keyBytes, encrypted, iv, 0,
                            Welm::EncryptAlg::Gcm)) {
    return {};
  }
  return crypto::ToBase64(encrypted);
}
