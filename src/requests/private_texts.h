// Texts about the user that nobody may read between the client and a server of the product.
#pragma once

#include <string_view>

#include "platform/text.h"

/// Base64 of the text, sealed under the session key that the same request brings to the server.
/// Empty without a text or a key.
Welm::CStringT Seal(std::string_view text, const Welm::CSensitiveStringT& key);
/// Empty for what was not sealed under that key.
Welm::CSensitiveStringT Unseal(std::string_view sealed, const Welm::CSensitiveStringT& key);

/// By this, servers find an account whose address they know already. Case doesn't matter.
Welm::CStringT HashOfEmail(const Welm::CStringT& email);
