// Messages as bytes: what requests carry and replies deliver.
#pragma once

#include <string>
#include <string_view>

namespace google::protobuf {
class MessageLite;
}

// Replaces the bytes by the encoded message. False, and no bytes, when it can't be encoded.
bool SerializeProtoToBuffer(const google::protobuf::MessageLite& message, std::string& bytes);

// Merges the bytes into the message, which callers pass empty. Zero bytes behind the last field are
// taken for padding. No bytes at all are no message; what was read before an error stays.
bool ParseProtoFromBuffer(google::protobuf::MessageLite& message, std::string_view bytes);
