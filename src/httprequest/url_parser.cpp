#include "httprequest/url_parser.h"

#include <curl/curl.h>

#include <utility>

#include "crypto/encodings.h"

namespace NV_webservice::httprequest {

void* UrlParser::query_interface(uint64_t id) {
  // The ids of the counted object and of the parser, as hosts ask for them.
  const bool isKnown = id == 0xD2714AE1 || id == 0x17034D58D;
  return isKnown ? static_cast<IUrlParser*>(this) : nullptr;
}

int32_t UrlParser::release() {
  const int32_t left = --m_references;
  if (left == 0) delete_this();
  return left;
}

int32_t UrlParser::SetURLWithFlags(const Welm::CStringT& url, uint32_t flags) {
  if (url.empty()) m_url.reset();
  return m_url ? curl_url_set(m_url.get(), CURLUPART_URL, url.c_str(), flags) : -1;
}

int32_t UrlParser::SetURLParts(const UrlParts& parts) {
  if (!m_url) return -1;
  const std::pair<CURLUPart, const Welm::CStringT&> kParts[] = {
      {CURLUPART_SCHEME, parts.scheme},
      {CURLUPART_PORT, parts.port},
      {CURLUPART_HOST, parts.host},
      {CURLUPART_PATH, parts.path},
  };
  for (const auto& [part, text] : kParts) {
    if (text.empty()) continue;
    if (const CURLUcode code = curl_url_set(m_url.get(), part, text.c_str(), 0)) return code;
  }
  for (const auto& [key, value] : parts.query) AddQueryParam(key, value, parts.escapeQuery);
  return CURLUE_OK;
}

void UrlParser::Reset() {
  if (!m_url) return;
  for (int part = CURLUPART_URL; part <= CURLUPART_ZONEID; ++part) {
    curl_url_set(m_url.get(), CURLUPart(part), nullptr, 0);
  }
}

Welm::CStringT UrlParser::Get(CURLUPart part) const {
  char* text = nullptr;
  if (!m_url || curl_url_get(m_url.get(), part, &text, 0)) return {};
  const std::unique_ptr<char, void (*)(void*)> owner(text, curl_free);
  return text;
}

void UrlParser::GetQueryParams(QueryParams& params) {
  const Welm::CStringT query = GetQuery();
  if (query.empty()) return;
  params.clear();
  Welm::CStringT piece;
  for (size_t next = 0; (next = Tokenize(query, next, "&", piece));) {
    const size_t equals = piece.find('=');
    if (equals == piece.npos || equals == 0) continue;
    params.emplace(piece.substr(0, equals), piece.substr(equals + 1));
  }
}

void UrlParser::GetDecodedQueryParams(QueryParams& params, bool plusAsSpace) {
  if (GetQuery().empty()) return;
  GetQueryParams(params);
  for (auto& [key, value] : params) {
    Welm::CStringT decoded;
    crypto::UrlUnescape(value, decoded, plusAsSpace);
    value = std::move(decoded);
  }
}

void UrlParser::AddQueryParam(const Welm::CStringT& key, const Welm::CStringT& value, bool escape) {
  if (!m_url || key.empty() || value.empty()) return;
  const auto written = [&](const Welm::CStringT& text) {
    return escape ? crypto::UrlEscape(text) : text;
  };
  const Welm::CStringT item = written(key) + "=" + written(value);
  curl_url_set(m_url.get(), CURLUPART_QUERY, item.c_str(), CURLU_APPENDQUERY);
}

size_t Tokenize(const Welm::CStringT& text, size_t start, std::string_view delimiter,
                Welm::CStringT& piece) {
  if (start >= text.size()) return 0;
  const size_t found = text.find(delimiter, start);
  piece = text.substr(start, found - start);
  return found == text.npos ? text.size() : found + delimiter.size();
}

}  // namespace NV_webservice::httprequest
