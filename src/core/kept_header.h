// Headers that nearly every request carries.
#pragma once

#include "crypto/encodings.h"
#include "httprequest/http_request.h"

/// The request has the header once, with this value.
inline void SetHeader(NV_webservice::httprequest::CHttpRequest& request, const Welm::CStringT& name,
                      const Welm::CStringT& value) {
  request.AddHeaderEx(name + ": " + value, name, value, 0);
}

/// A header with an escaped text, which is escaped anew only when the text has changed.
class KeptHeader {
 public:
  explicit KeptHeader(const char* name) : m_name(name) {}

  /// Nothing for an empty text.
  void AddTo(NV_webservice::httprequest::CHttpRequest& request, const Welm::CStringT& text) {
    if (text.empty()) return;
    if (text != m_text) {
      m_text = text;
      m_value = crypto::UrlEscape(text);
      m_line = m_name + ": " + m_value;
    }
    request.AddHeaderEx(m_line, m_name, m_value, 0);
  }
  const Welm::CStringT& Escaped() const { return m_value; }

 private:
  const Welm::CStringT m_name;
  Welm::CStringT m_text, m_value, m_line;
};
