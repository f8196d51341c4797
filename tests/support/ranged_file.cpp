#include "tests/support/ranged_file.h"

#include <algorithm>
#include <cstdio>

ScriptedReply FileReply(const ReceivedRequest& request, const std::string& bytes,
                        const std::string& tag) {
  ScriptedReply reply{.headers = {"Accept-Ranges: bytes", "Content-Type: text/plain"}};
  if (!tag.empty()) reply.headers.push_back("ETag: " + tag);
  size_t begin = 0, end = 0;
  if (sscanf(request.Header("Range").c_str(), "bytes=%zu-%zu", &begin, &end) != 2) {
    reply.body = bytes;
    return reply;
  }
  if (begin >= bytes.size()) return {.status = 416};
  end = std::min(end, bytes.size() - 1);
  reply.status = 206;
  reply.headers.push_back("Content-Range: bytes " + std::to_string(begin) + "-" +
                          std::to_string(end) + "/" + std::to_string(bytes.size()));
  reply.body = bytes.substr(begin, end + 1 - begin);
  return reply;
}

std::string Pattern(size_t size) {
  std::string bytes(size, '\0');
  for (size_t i = 0; i < size; ++i) bytes[i] = char(i % 251);
  return bytes;
}
