#include "crypto/encodings.h"

#include <curl/curl.h>
#include <openssl/evp.h>

#include <algorithm>
#include <climits>

#include "crypto/core/openssl_ptr.h"

namespace crypto {
namespace {

struct CurlFree {
  void operator()(char* text) const { curl_free(text); }
};
using CurlText = std::unique_ptr<char, CurlFree>;

void Replace(std::string& text, std::string_view from, std::string_view to) {
  for (size_t i = 0; i < from.size(); ++i) std::replace(text.begin(), text.end(), from[i], to[i]);
}

}  // namespace

Welm::CStringT ToBase64(std::string_view bytes) {
  constexpr size_t kStep = 3 << 20;  // whole groups of three; OpenSSL counts in `int`
  Welm::CStringT text;
  text.resize((bytes.size() + 2) / 3 * 4);
  for (unsigned char* at = Bytes(text); !bytes.empty();) {
    const std::string_view step = bytes.substr(0, kStep);
    at += EVP_EncodeBlock(at, Bytes(step), int(step.size()));
    bytes.remove_prefix(step.size());
  }
  return text;
}

bool FromBase64(std::string_view text, std::string& bytes) {
  std::string decoded;
  size_t padding = 0;
  if (!FromPaddedBase64(text, decoded, padding)) return false;
  decoded.resize(decoded.size() - padding);
  bytes = std::move(decoded);
  return true;
}

bool FromPaddedBase64(std::string_view text, std::string& bytes, size_t& padding) {
  text = text.substr(0, text.find_last_not_of(" \t\r\n") + 1);
  if (text.size() > INT_MAX) return false;

  std::string decoded(text.size() / 4 * 3, 0);
  const int count = EVP_DecodeBlock(Bytes(decoded), Bytes(text), int(text.size()));
  if (count < 0) return false;
  decoded.resize(count);
  padding = std::min<size_t>(text.size() - (text.find_last_not_of('=') + 1), 3);
  bytes = std::move(decoded);  // last, since the text may be these very bytes
  return true;
}

Welm::CStringT ToBase64Url(std::string_view bytes) {
  Welm::CStringT text = ToBase64(bytes);
  Replace(text, "+/", "-_");
  text.resize(text.find_last_not_of('=') + 1);
  return text;
}

bool FromBase64Url(std::string_view text, std::string& bytes) {
  std::string standard(text);
  Replace(standard, "-_", "+/");
  standard.resize((standard.size() + 3) / 4 * 4, '=');
  return FromBase64(standard, bytes);
}

Welm::CStringT UrlEscape(std::string_view text) {
  if (text.empty() || text.size() > INT_MAX) return {};
  return CurlText(curl_easy_escape(nullptr, text.data(), int(text.size()))).get();
}

bool UrlUnescape(std::string_view escaped, std::string& text, bool plusAsSpace) {
  CurlText plain;
  if (!escaped.empty() && escaped.size() <= INT_MAX) {
    int length = 0;
    plain.reset(curl_easy_unescape(nullptr, escaped.data(), int(escaped.size()), &length));
  }
  const bool done = plain || escaped.empty();
  text = plain ? plain.get() : "";
  if (plusAsSpace) Replace(text, "+", " ");
  return done;
}

bool HideLocalText(std::string_view text, std::string& hidden) {
  if (text.find('\0') != text.npos) return false;
  std::string result(text);
  for (char& byte : result) byte = char(-byte);
  hidden = std::move(result);
  return true;
}

}  // namespace crypto
