#include "tests/support/http_message.h"

#include <strings.h>

#include <charconv>

namespace {

constexpr std::string_view kLineEnd = "\r\n";

bool SameName(std::string_view a, std::string_view b) {
  return a.size() == b.size() && strncasecmp(a.data(), b.data(), a.size()) == 0;
}

/// What stands before `mark`; `rest` goes on behind it. All of `rest` when there is no mark.
std::string_view Cut(std::string_view& rest, std::string_view mark) {
  const size_t at = rest.find(mark);
  const std::string_view before = rest.substr(0, at);
  rest = at == rest.npos ? std::string_view() : rest.substr(at + mark.size());
  return before;
}

std::string_view TrimSpaces(std::string_view text) {
  while (text.starts_with(' ')) text.remove_prefix(1);
  while (text.ends_with(' ')) text.remove_suffix(1);
  return text;
}

std::string FindHeader(const std::vector<std::string>& lines, std::string_view name) {
  for (std::string_view line : lines) {
    if (SameName(Cut(line, ":"), name)) return std::string(TrimSpaces(line));
  }
  return {};
}

/// A parameter of a header value, such as name="x" in: form-data; name="x"
std::string Parameter(std::string_view value, std::string_view name) {
  Cut(value, ";");
  while (!value.empty()) {
    const std::string_view key = TrimSpaces(Cut(value, "="));
    const bool quoted = value.starts_with('"');
    if (quoted) value.remove_prefix(1);
    const std::string_view content = Cut(value, quoted ? "\"" : ";");
    if (quoted) Cut(value, ";");
    if (SameName(key, name)) return std::string(content);
  }
  return {};
}

std::string Unescape(std::string_view text) {
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    unsigned code = 0;
    const char* const digits = text.data() + i + 1;
    if (text[i] == '%' && i + 2 < text.size() &&
        std::from_chars(digits, digits + 2, code, 16).ptr == digits + 2) {
      plain += char(code);
      i += 2;
    } else {
      plain += text[i] == '+' ? ' ' : text[i];
    }
  }
  return plain;
}

std::vector<FormField> UrlEncodedFields(std::string_view text) {
  std::vector<FormField> fields;
  while (!text.empty()) {
    std::string_view value = Cut(text, "&");
    const std::string name = Unescape(Cut(value, "="));
    fields.push_back({name, Unescape(value), {}, {}});
  }
  return fields;
}

std::vector<FormField> MultipartFields(std::string_view body, const std::string& boundary) {
  const std::string mark = "\r\n--" + boundary;
  Cut(body, std::string_view(mark).substr(2));
  std::vector<FormField> fields;
  while (body.starts_with(kLineEnd)) {
    body.remove_prefix(kLineEnd.size());
    std::vector<std::string> headers;
    for (std::string_view line; !(line = Cut(body, kLineEnd)).empty();) headers.emplace_back(line);
    const std::string disposition = FindHeader(headers, "Content-Disposition");
    fields.push_back({Parameter(disposition, "name"), std::string(Cut(body, mark)),
                      Parameter(disposition, "filename"), FindHeader(headers, "Content-Type")});
  }
  return fields;
}

}  // namespace

std::string ReceivedRequest::Header(std::string_view name) const {
  return FindHeader(headers, name);
}

std::vector<FormField> ReceivedRequest::Query() const {
  std::string_view query = target;
  Cut(query, "?");
  return UrlEncodedFields(query);
}

std::vector<FormField> ReceivedRequest::Fields() const {
  const std::string type = Header("Content-Type");
  if (type.starts_with("multipart/")) return MultipartFields(body, Parameter(type, "boundary"));
  if (type.starts_with("application/x-www-form-urlencoded")) return UrlEncodedFields(body);
  return {};
}

std::string ReceivedRequest::Field(std::string_view name) const {
  for (const auto& fields : {Fields(), Query()}) {
    for (const auto& field : fields) {
      if (field.name == name) return field.value;
    }
  }
  return {};
}

bool RequestReader::Fill() {
  char bytes[16384];
  const size_t got = m_stream.Read(bytes, sizeof(bytes));
  m_buffer.append(bytes, got);
  return got > 0;
}

bool RequestReader::TakeLine(std::string& line) {
  size_t end;
  while ((end = m_buffer.find(kLineEnd)) == m_buffer.npos) {
    if (!Fill()) return false;
  }
  line.assign(m_buffer, 0, end);
  m_buffer.erase(0, end + kLineEnd.size());
  return true;
}

bool RequestReader::TakeBytes(size_t count, std::string& bytes) {
  while (m_buffer.size() < count) {
    if (!Fill()) return false;
  }
  bytes.append(m_buffer, 0, count);
  m_buffer.erase(0, count);
  return true;
}

bool RequestReader::TakeChunks(std::string& body) {
  for (std::string line; TakeLine(line);) {
    size_t size = 0;
    std::from_chars(line.data(), line.data() + line.size(), size, 16);
    if (!TakeBytes(size, body) || !TakeLine(line)) return false;
    if (size == 0) return true;
  }
  return false;
}

bool RequestReader::Next(ReceivedRequest& request) {
  std::string line;
  if (!TakeLine(line)) return false;
  std::string_view first = line;
  request = {};
  request.connection = m_stream.Number();
  request.method = Cut(first, " ");
  request.target = Cut(first, " ");
  if (!first.starts_with("HTTP/1.")) return false;
  while (TakeLine(line)) {
    if (!line.empty()) {
      request.headers.push_back(line);
      continue;
    }
    if (SameName(request.Header("Expect"), "100-continue") &&
        !m_stream.Write("HTTP/1.1 100 Continue\r\n\r\n")) {
      return false;
    }
    if (SameName(request.Header("Transfer-Encoding"), "chunked")) return TakeChunks(request.body);
    const std::string length = request.Header("Content-Length");
    return length.empty() || TakeBytes(std::stoul(length), request.body);
  }
  return false;
}

bool Send(Stream& stream, const ReceivedRequest& request, const ScriptedReply& reply) {
  while (reply.after && !*reply.after) {
    if (!stream.Pause(1)) return false;
  }
  if (reply.delay_ms > 0 && !stream.Pause(reply.delay_ms)) return false;
  if (reply.silent) return stream.Pause(-1);

  const bool ends = SameName(request.Header("Connection"), "close");
  const bool has_body = reply.status >= 200 && reply.status != 204 && reply.status != 304;
  std::string text = "HTTP/1.1 " + std::to_string(reply.status) + " Scripted\r\n";
  for (const auto& line : reply.headers) text.append(line).append(kLineEnd);
  if (has_body && FindHeader(reply.headers, "Transfer-Encoding").empty() &&
      FindHeader(reply.headers, "Content-Length").empty()) {
    text += "Content-Length: " + std::to_string(reply.body.size()) + "\r\n";
  }
  if (ends) text += "Connection: close\r\n";
  text += kLineEnd;
  if (has_body && request.method != "HEAD") text.append(reply.body, 0, reply.break_after);
  if (!stream.Write(text) || reply.break_after < reply.body.size()) return false;
  if (reply.then) {
    reply.then(stream);
    return false;
  }
  return !ends && !SameName(FindHeader(reply.headers, "Connection"), "close");
}
