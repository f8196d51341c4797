#include "serialize/message_buffer.h"

#include <google/protobuf/io/coded_stream.h>
#include <google/protobuf/message_lite.h>

#include <limits>

bool SerializeProtoToBuffer(const google::protobuf::MessageLite& message, std::string& bytes) {
  if (message.SerializeToString(&bytes)) return true;
  bytes.clear();
  return false;
}

bool ParseProtoFromBuffer(google::protobuf::MessageLite& message, std::string_view bytes) {
  if (bytes.empty() || bytes.size() > std::numeric_limits<int>::max()) return false;
  google::protobuf::io::CodedInputStream input(reinterpret_cast<const uint8_t*>(bytes.data()),
                                               static_cast<int>(bytes.size()));
  // The parser also stops at a stray end-group tag and calls that a success; only a zero tag or the
  // end of the bytes ends a whole message.
  return message.MergePartialFromCodedStream(&input) && input.LastTagWas(0) &&
         message.IsInitialized();
}
