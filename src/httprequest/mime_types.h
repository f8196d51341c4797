// Content types by file extension.
#pragma once

#include "platform/text.h"

namespace NV_webservice::httprequest {

/// The extension has its leading "."; an unknown one gives an empty text.
Welm::CStringT MimeTypeForExtension(const Welm::CStringT& extension);
Welm::CStringT ExtensionForMimeType(std::string_view type);

}  // namespace NV_webservice::httprequest
