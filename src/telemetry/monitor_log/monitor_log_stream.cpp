#include "telemetry/monitor_log/monitor_log_stream.h"

#include <algorithm>
#include <cctype>

#include "crypto/encodings.h"

namespace NV_webservice {
namespace {

constexpr char kPayload[] = "iglu:com.snowplowanalytics.snowplow/payload_data/jsonschema/1-0-4";

/// Encryption makes several copies of a line. Only a long text has a longer one, to itself.
constexpr size_t kUsualLine = 64 * 1024;

bool AppendProtected(std::string_view batch, quro_data::IDataProtector& protector,
                     std::string& lines) {
  Welm::CStringT encrypted;
  if (!protector.ProtectData(batch, encrypted, 0)) return false;
  lines += crypto::ToBase64(encrypted);
  lines += '\n';
  return true;
}

/// A wrong key doesn't always fail; now and then it gives random bytes. Every ninth of those is a
/// control character, while the texts that hosts have set hold a few at most.
bool IsText(std::string_view bytes) {
  const auto isControl = [](unsigned char c) { return c < ' ' && !std::isspace(c); };
  return bytes.ends_with('\n') &&
         16 * std::ranges::count_if(bytes, isControl) < ssize_t(bytes.size());
}

template <class Use>
void ForEachLine(std::string_view text, Use use) {
  while (!text.empty()) {
    const size_t length = std::min(text.find('\n'), text.size());
    if (length > 0) use(text.substr(0, length));
    text.remove_prefix(std::min(length + 1, text.size()));
  }
}

}  // namespace

std::string WriteUpload(const std::vector<std::string_view>& texts, bool isTelemetry) {
  std::string upload = isTelemetry ? "{\"data\":[" : "";
  for (const std::string_view text : texts) {
    if (isTelemetry && upload.back() == '}') upload += ',';
    upload += text;
  }
  if (isTelemetry) upload.append("],\"schema\":\"").append(kPayload).append("\"}\n");
  return upload;
}

bool WriteFileLines(std::string_view texts, quro_data::IDataProtector& protector,
                    std::string& lines) {
  lines.reserve(2 * texts.size());  // Base64 of Base64
  while (!texts.empty()) {
    size_t feed = texts.size() > kUsualLine ? texts.rfind('\n', kUsualLine - 1) : texts.size() - 1;
    if (feed == texts.npos) feed = std::min(texts.find('\n', kUsualLine), texts.size() - 1);
    if (!AppendProtected(texts.substr(0, feed + 1), protector, lines)) return false;
    texts.remove_prefix(feed + 1);
  }
  return true;
}

std::vector<std::string> ReadFileLines(std::string_view lines,
                                       quro_data::IDataProtector& protector) {
  std::vector<std::string> texts;
  ForEachLine(lines, [&](std::string_view line) {
    Welm::CStringT encrypted, batch;
    if (!crypto::FromBase64(line, encrypted)) return;
    if (!protector.UnprotectData(encrypted, batch, 0) || !IsText(batch)) return;
    ForEachLine(batch, [&](std::string_view text) { texts.push_back(std::string(text) + '\n'); });
  });
  return texts;
}

}  // namespace NV_webservice
