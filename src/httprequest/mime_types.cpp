#include "httprequest/mime_types.h"

namespace NV_webservice::httprequest {

Welm::CStringT MimeTypeForExtension(const Welm::CStringT&) {
  return {};
}

}  // namespace NV_webservice::httprequest
