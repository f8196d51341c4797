// Where the body of a reply goes: into memory, into a file, through a cipher, to a listener.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "httprequest/http_reply.h"

namespace NV_webservice::httprequest {

struct HttpRequestInfo;

/// How a transfer ended, as far as its body is concerned.
struct BodyEnd {
  bool succeeded = false;        // 200, or 201 where that counts
  int64_t announced = -1;        // bytes; -1: the server didn't say
  int64_t received = 0;          // bytes, as they came over the wire
  std::string_view contentType;  // of the reply's headers
  std::string_view contentEncoding;
};

class BodySink {
 public:
  virtual ~BodySink() = default;

  /// What was written so far belongs to an earlier answer (a redirect, a refused attempt): the body
  /// of one with this status begins. False ends the transfer with libcurl's code 23, as does a
  /// false `Write`.
  virtual bool Restart(int32_t status) = 0;
  virtual bool Write(const char* bytes, size_t length) = 0;

  /// True when `Finish` touches files or takes long; it then runs on the file thread.
  virtual bool IsSlowToFinish(const BodyEnd& end) const = 0;
  /// After the last attempt. Puts into the reply what came: `body`, or `localPath` and the other
  /// fields of a download. Sets `curlCode` when the bytes could not be put in place.
  virtual void Finish(const BodyEnd& end, HttpReply& reply) = 0;
};

/// There is no room for what came: the request fails with libcurl's code 23.
void DropBody(HttpReply& reply);

/// The sink that the description asks for. One in memory fills `room` first.
std::unique_ptr<BodySink> MakeBodySink(const HttpRequestInfo& info, std::string room = {});

}  // namespace NV_webservice::httprequest
