// Owners of what OpenSSL allocates.
#pragma once

#include <openssl/bio.h>
#include <openssl/evp.h>
#include <openssl/x509.h>

#include <memory>
#include <string>
#include <string_view>

namespace crypto {

// The freeing function is part of the type, so the deleter holds no data and a KeyPtr need be no
// bigger than a plain pointer. unique_ptr doesn't call it for null.
template <auto Free>
struct OpensslFree {
  template <class T>
  void operator()(T* object) const {
    Free(object);
  }
};

using KeyPtr = std::unique_ptr<EVP_PKEY, OpensslFree<EVP_PKEY_free>>;
using KeyContextPtr = std::unique_ptr<EVP_PKEY_CTX, OpensslFree<EVP_PKEY_CTX_free>>;
using CipherContextPtr = std::unique_ptr<EVP_CIPHER_CTX, OpensslFree<EVP_CIPHER_CTX_free>>;
using DigestContextPtr = std::unique_ptr<EVP_MD_CTX, OpensslFree<EVP_MD_CTX_free>>;
using CertificatePtr = std::unique_ptr<X509, OpensslFree<X509_free>>;
using BioPtr = std::unique_ptr<BIO, OpensslFree<BIO_free_all>>;

// A modifiable std::string picks the overload below and can be written to; a view or a const
// string gets this read-only one.
inline const unsigned char* Bytes(std::string_view text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}
inline unsigned char* Bytes(std::string& text) {
  return reinterpret_cast<unsigned char*>(text.data());
}

/// A text that OpenSSL reads from; it has to outlive the result.
inline BioPtr ReadFrom(std::string_view text) {
  // OpenSSL refuses a null buffer, which an empty view may have. The explicit length means that no
  // closing zero is needed.
  return BioPtr(BIO_new_mem_buf(text.empty() ? "" : text.data(), int(text.size())));
}

}  // namespace crypto
