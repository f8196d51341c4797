#include "httprequest/form_body.h"

namespace NV_webservice::httprequest {

bool FormBody::HasFiles() const {
  return !m_info.uploadFiles.empty() || !m_info.formParts.empty() || !m_info.formItems.empty();
}

bool FormBody::IsEmpty() const {
  return m_info.params.empty() && !HasFiles();
}

bool FormBody::Open() {
  return !HasFiles();
}

curl_mime* FormBody::Build(CURL* handle) {
  curl_mime* form = curl_mime_init(handle);
  for (const auto& [name, value] : m_info.params) {
    curl_mimepart* part = curl_mime_addpart(form);
    curl_mime_name(part, name.c_str());
    curl_mime_data(part, value.data(), value.size());
  }
  return form;
}

}  // namespace NV_webservice::httprequest
