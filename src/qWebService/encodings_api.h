// The encodings of the public interface, which are the crypto utility's.
#pragma once

#include "core/hub_core.h"
#include "web_service_api.h"

class EncodingsApi : public virtual INVWebServiceAPI {
 public:
  explicit EncodingsApi(HubCore& core) : m_crypto(core.crypto) {}

  bool Base64Encode(const char* bytes, size_t length, char*& text, size_t& textLength) override {
    return m_crypto.Base64Encode(bytes, length, text, textLength);
  }
  bool Base64Decode(const char* text, size_t length, char*& bytes, size_t& count) override {
    return m_crypto.Base64Decode(text, length, bytes, count);
  }
  bool Base64DecodeExact(const char* text, size_t length, char*& bytes, size_t& count) override {
    return m_crypto.Base64DecodeExact(text, length, bytes, count);
  }
  bool Base64DecodeUnpadded(const char* text, size_t length, char*& bytes, size_t& count) override {
    return m_crypto.Base64DecodeUnpadded(text, length, bytes, count);
  }
  bool Base64EncodeString(const Text& bytes, size_t count, Text& text, size_t& length) override {
    return m_crypto.Base64EncodeString(bytes, count, text, length);
  }
  bool Base64DecodeString(const Text& text, size_t count, Text& bytes, size_t& length) override {
    return m_crypto.Base64DecodeString(text, count, bytes, length);
  }
  bool Base64DecodeStringExact(const Text& text, size_t count, Text& bytes,
                               size_t& length) override {
    return m_crypto.Base64DecodeStringExact(text, count, bytes, length);
  }
  void FreeBuffer(char* buffer) override { m_crypto.FreeBuffer(buffer); }

  bool UrlEscape(const Text& text, Text& escaped) override {
    return m_crypto.UrlEscape(text, escaped);
  }
  bool UrlUnescape(const Text& escaped, Text& text, bool plusAsSpace) override {
    return m_crypto.UrlUnescape(escaped, text, plusAsSpace);
  }
  bool LocalDBEncode(const Text& text, Text& encoded, int mode) override {
    return m_crypto.LocalDBEncode(text, encoded, mode);
  }
  bool LocalDBDecode(const Text& encoded, Text& text, int mode) override {
    return m_crypto.LocalDBDecode(encoded, text, mode);
  }
  bool LocalDBDecodeLegacy(const Text& encoded, Text& text) override {
    return m_crypto.LocalDBDecodeLegacy(encoded, text);
  }

 private:
  QuroCryptoUtilImp_webService& m_crypto;
};
