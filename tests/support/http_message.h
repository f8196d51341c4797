// HTTP/1.1 as a test's server sees it: requests as they were received, replies as they are
// scripted.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "tests/support/loopback_server.h"

struct FormField {
  std::string name, value;
  std::string file_name, content_type;  // of multipart forms only
};

struct ReceivedRequest {
  int connection = 0;  // requests on one connection share its number
  std::string method;
  std::string target;                // path and query, as received
  std::vector<std::string> headers;  // lines as received, without their ends
  std::string body;

  std::string Path() const { return target.substr(0, target.find('?')); }

  /// The value of the first header with this name, in any case; empty when there is none.
  std::string Header(std::string_view name) const;

  /// The fields of the query, and those of the body: URL-encoded or multipart.
  std::vector<FormField> Query() const;
  std::vector<FormField> Fields() const;

  /// The value of the first field with this name, of body or query; empty when there is none.
  std::string Field(std::string_view name) const;
};

struct ScriptedReply {
  int status = 200;
  std::vector<std::string> headers = {};  // whole lines; the length of the body is added
  std::string body = {};
  int delay_ms = 0;
  std::shared_ptr<std::atomic<bool>> after = {};  // no answer before the test sets it
  size_t break_after = std::string::npos;  // cuts the connection after so many bytes of the body
  bool silent = false;                     // no answer at all; the connection stays open
  std::function<void(Stream&)> then = {};  // goes on with the connection, and ends it
};

/// Reads the requests of one connection, one after the other.
class RequestReader {
 public:
  explicit RequestReader(Stream& stream) : m_stream(stream) {}

  /// False when the client has ended or doesn't speak HTTP.
  bool Next(ReceivedRequest& request);

 private:
  bool Fill();
  bool TakeLine(std::string& line);
  bool TakeBytes(size_t count, std::string& bytes);
  bool TakeChunks(std::string& body);

  Stream& m_stream;
  std::string m_buffer;
};

/// Sends the reply; false when the connection ends with it.
bool Send(Stream& stream, const ReceivedRequest& request, const ScriptedReply& reply);
