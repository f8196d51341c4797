// Sealed copies of log files: the length of a JSON object, the object, the encrypted log.
#include <fcntl.h>

#include "crypto/core/file_streams.h"
#include "crypto/core/log_session.h"
#include "crypto/crypto_util_imp.h"
#include "platform/deployment.h"

namespace NV_webservice {
namespace {

using Welm::IQuroEncAndWrite2FileStream;

bool Write(IQuroEncAndWrite2FileStream& target, std::string_view bytes, int encrypt, int start) {
  return target.Write(bytes.data(), bytes.size(), encrypt, start);
}

/// Four bytes, the lowest first.
std::string LengthOf(std::string_view text) {
  std::string bytes;
  for (const int shift : {0, 8, 16, 24}) bytes += char(text.size() >> shift);
  return bytes;
}

bool CopyEncrypted(Welm::File& source, IQuroEncAndWrite2FileStream& target) {
  char piece[16 * 1024];
  ssize_t length = 0;
  do {
    length = source.Read(piece, sizeof piece);
    // The last piece is empty; it makes an empty log readable, too.
    if (length < 0 || !Write(target, {piece, size_t(length)}, 1, 0)) return false;
  } while (length > 0);
  return true;
}

}  // namespace

bool QuroCryptoUtilImp::EncryptLogFile(const CStringT& source, const CStringT& target) {
  if (source.empty() || target.empty()) return true;

  // A log that nobody has written yet is an empty one.
  Welm::File log(source, O_RDONLY | O_CREAT, 0700);
  qcryptor::SessionInfo_s session;
  if (log.Descriptor() <= 0 ||
      !qcryptor::MakeSession(Welm::DeploymentText("log", "public_key"), session)) {
    return false;
  }

  const CStringT about = qcryptor::ComposeLogMetaInfo("V01", session);
  const auto sealed = crypto::MakeFileEncryptor(target, session.fileKey, EncryptAlg::Cbc);
  return sealed && Write(*sealed, LengthOf(about), 0, 1) && Write(*sealed, about, 0, 0) &&
         CopyEncrypted(log, *sealed) && sealed->Finish();
}

}  // namespace NV_webservice
