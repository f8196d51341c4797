#include "httprequest/mime_types.h"

#include <algorithm>

namespace NV_webservice::httprequest {
namespace {

struct MimeType {
  std::string_view extension, type;
};

constexpr MimeType kMimeTypes[] = {
    {".aac", "audio/aac"},
    {".abw", "application/x-abiword"},
    {".avi", "video/x-msvideo"},
    {".azw", "application/vnd.amazon.ebook"},
    {".bin", "application/octet-stream"},
    {".bmp", "image/bmp"},
    {".bz", "application/x-bzip"},
    {".bz2", "application/x-bzip2"},
    {".csh", "application/x-csh"},
    {".css", "text/css"},
    {".csv", "text/csv"},
    {".doc", "application/msword"},
    {".docx", "application/vnd.openxmlformats-officedocument.wordprocessingml.document"},
    {".eot", "application/vnd.ms-fontobject"},
    {".epub", "application/epub+zip"},
    {".es", "application/ecmascript"},
    {".gif", "image/gif"},
    {".html", "text/html"},
    {".ico", "image/x-icon"},
    {".ics", "text/calendar"},
    {".jar", "application/java-archive"},
    {".jpg", "image/jpeg"},
    {".js", "application/javascript"},
    {".json", "application/json"},
    {".midi", "audio/midi audio/x-midi"},
    {".mpeg", "video/mpeg"},
    {".mpkg", "application/vnd.apple.installer+xml"},
    {".odp", "application/vnd.oasis.opendocument.presentation"},
    {".ods", "application/vnd.oasis.opendocument.spreadsheet"},
    {".odt", "application/vnd.oasis.opendocument.text"},
    {".oga", "audio/ogg"},
    {".ogv", "video/ogg"},
    {".ogx", "application/ogg"},
    {".otf", "font/otf"},
    {".png", "image/png"},
    {".pdf", "application/pdf"},
    {".ppt", "application/vnd.ms-powerpoint"},
    {".pptx", "application/vnd.openxmlformats-officedocument.presentationml.presentation"},
    {".rar", "application/x-rar-compressed"},
    {".rtf", "application/rtf"},
    {".sh", "application/x-sh"},
    {".svg", "image/svg+xml"},
    {".swf", "application/x-shockwave-flash"},
    {".tar", "application/x-tar"},
    {".tiff", "image/tiff"},
    {".ts", "application/typescript"},
    {".ttf", "font/ttf"},
    {".txt", "text/plain"},
    {".vsd", "application/vnd.visio"},
    {".wav", "audio/wav"},
    {".mp3", "audio/mp3"},
    {".weba", "audio/webm"},
    {".webm", "video/webm"},
    {".webp", "image/webp"},
    {".woff", "font/woff"},
    {".woff2", "font/woff2"},
    {".xhtml", "application/xhtml+xml"},
    {".xls", "application/vnd.ms-excel"},
    {".xlsx", "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet"},
    {".xml", "application/xml"},
    {".xul", "application/vnd.mozilla.xul+xml"},
    {".zip", "application/zip"},
    {".3gp", "audio/3gpp"},
    {".3g2", "audio/3gpp2"},
    {".7z", "application/x-7z-compressed"},
    {".mp4", "video/mp4"},
    // These are only read the other way round.
    {".mp3", "audio/mpeg"},
    {".wav", "audio/x-wav"},
    {".3gp", "video/3gpp"},
    {".3g2", "video/3gpp2"},
};

}  // namespace

Welm::CStringT MimeTypeForExtension(const Welm::CStringT& extension) {
  const auto* found =
      std::ranges::find(kMimeTypes, std::string_view(extension), &MimeType::extension);
  return found == std::end(kMimeTypes) ? "" : found->type;
}

Welm::CStringT ExtensionForMimeType(std::string_view type) {
  const auto* found = std::ranges::find(kMimeTypes, type, &MimeType::type);
  return found == std::end(kMimeTypes) ? "" : found->extension;
}

}  // namespace NV_webservice::httprequest
