// Encodings as the host calls them: in buffers, and in texts of which only a part may count.
#include "crypto/core/buffers.h"
#include "crypto/crypto_util_imp.h"
#include "crypto/encodings.h"

namespace NV_webservice {
namespace {

using crypto::HandOut;
using crypto::View;
using Welm::CStringT;

/// What is left of the decoded bytes; both kinds of result fail alike.
enum Padding { kCounted, kCut };

bool Decode(std::string_view text, Padding kind, std::string& bytes) {
  size_t padding = 0;
  if (!crypto::FromPaddedBase64(text, bytes, padding) || bytes.empty()) return false;
  if (kind == kCut) bytes.resize(bytes.size() - padding);
  return true;
}

bool DecodeToBuffer(std::string_view text, Padding kind, char*& buffer, size_t& count) {
  std::string bytes;
  if (!Decode(text, kind, bytes)) return false;
  HandOut(bytes, text.size() + 1, buffer, count);
  return true;
}

bool DecodeToText(std::string_view text, Padding kind, CStringT& bytes, size_t& length) {
  if (!Decode(text, kind, bytes)) return false;
  length = bytes.size();
  return true;
}

std::string_view Start(const CStringT& text, size_t count) {
  return std::string_view(text).substr(0, count);
}

}  // namespace

bool QuroCryptoUtilImp::Base64Encode(const char* bytes, size_t length, char*& text,
                                     size_t& textLength) {
  const std::string_view view = View(bytes, length);
  if (view.empty()) return false;
  HandOut(crypto::ToBase64(view), length / 3 * 4 + 5, text, textLength);
  return true;
}

bool QuroCryptoUtilImp::Base64Decode(const char* text, size_t length, char*& bytes, size_t& count) {
  return DecodeToBuffer(View(text, length), kCounted, bytes, count);
}

bool QuroCryptoUtilImp::Base64DecodeExact(const char* text, size_t length, char*& bytes,
                                          size_t& count) {
  return DecodeToBuffer(View(text, length), kCut, bytes, count);
}

bool QuroCryptoUtilImp::Base64DecodeUnpadded(const char* text, size_t length, char*& bytes,
                                             size_t& count) {
  std::string padded(View(text, length));
  padded.resize((padded.size() + 3) / 4 * 4, '=');
  return Base64DecodeExact(padded.data(), padded.size(), bytes, count);
}

bool QuroCryptoUtilImp::Base64EncodeString(const CStringT& bytes, size_t count, CStringT& text,
                                           size_t& length) {
  const CStringT encoded = crypto::ToBase64(Start(bytes, count));
  if (encoded.empty()) return false;
  text = encoded;
  length = text.size();
  return true;
}

bool QuroCryptoUtilImp::Base64DecodeString(const CStringT& text, size_t count, CStringT& bytes,
                                           size_t& length) {
  return DecodeToText(Start(text, count), kCounted, bytes, length);
}

bool QuroCryptoUtilImp::Base64DecodeStringExact(const CStringT& text, size_t count, CStringT& bytes,
                                                size_t& length) {
  return DecodeToText(Start(text, count), kCut, bytes, length);
}

bool QuroCryptoUtilImp::UrlEscape(const CStringT& text, CStringT& escaped) {
  const bool isEmpty = text.empty();
  escaped = crypto::UrlEscape(text);
  return isEmpty || !escaped.empty();
}

bool QuroCryptoUtilImp::UrlUnescape(const CStringT& escaped, CStringT& text, bool plusAsSpace) {
  return crypto::UrlUnescape(escaped, text, plusAsSpace);
}

bool QuroCryptoUtilImp::Base64UrlEncode(const CStringT& bytes, CStringT& text) {
  text = crypto::ToBase64Url(bytes);
  return !text.empty();
}

bool QuroCryptoUtilImp::Base64UrlDecode(const CStringT& text, CStringT& bytes) {
  CStringT decoded;
  const bool done = !text.empty() && crypto::FromBase64Url(text, decoded);
  bytes = decoded;
  return done;
}

bool QuroCryptoUtilImp::LocalDBEncode(const CStringT& text, CStringT& encoded, int mode) {
  if (text.empty()) return false;
  if (mode == 0) return crypto::HideLocalText(text, encoded);
  CStringT encrypted, iv;
  if (mode != 1 || !AES256_Encode(text, m_secondKey, encrypted, iv, 0, EncryptAlg::Gcm)) {
    return false;
  }
  encoded = crypto::ToBase64(encrypted);
  return true;
}

bool QuroCryptoUtilImp::LocalDBDecode(const CStringT& encoded, CStringT& text, int mode) {
  if (encoded.empty()) return false;
  if (mode == 0) return crypto::HideLocalText(encoded, text);
  CStringT encrypted;
  return mode == 1 && crypto::FromBase64(encoded, encrypted) &&
         AES256_Decode(encrypted, m_secondKey, {}, text, 0, EncryptAlg::Gcm);
}

}  // namespace NV_webservice
