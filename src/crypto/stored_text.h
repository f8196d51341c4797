// Texts that are kept on this device and concern nobody else, such as logins for proxies. They are
// encrypted under a key that this device has made for itself.
#pragma once

#include <string_view>

#include "platform/text.h"

namespace crypto {

/// Empty for an empty text, and when the key can be neither read nor made.
Welm::CStringT EncryptStored(std::string_view text);

/// A value that can't be decrypted was stored in the clear, before there was a key, and comes back
/// as it is.
Welm::CStringT DecryptStored(std::string_view stored);

}  // namespace crypto
