// Messages as texts that hosts keep and pass on.
#pragma once

#include "crypto/encodings.h"
#include "serialize/message_buffer.h"

/// False for an empty text, and for one that isn't such a message.
template <class Message>
bool FromBase64(const Welm::CStringT& text, Message& message) {
  std::string bytes;
  return !text.empty() && crypto::FromBase64(text, bytes) && !bytes.empty() &&
         ParseProtoFromBuffer(message, bytes);
}

/// False, and `text` unchanged, when there is nothing to write.
template <class Message>
bool ToBase64(const Message& message, Welm::CStringT& text) {
  std::string bytes;
  if (!SerializeProtoToBuffer(message, bytes) || bytes.empty()) return false;
  text = crypto::ToBase64(bytes);
  return true;
}
