#include "httprequest/form_body.h"

#include <algorithm>
#include <cerrno>

#include "crypto/core/hashes.h"
#include "platform/log.h"

namespace NV_webservice::httprequest {
namespace {

constexpr int64_t kLargestHashed = 104'857'600;
constexpr size_t kHashStep = 32'768;

Welm::CStringT FileNameOf(const Welm::CStringT& path) {
  return path.substr(path.find_last_of("/\\") + 1);
}

/// The few types by which libcurl's own forms tell a server what a file holds.
const char* ContentTypeOf(const Welm::CStringT& path) {
  constexpr std::pair<const char*, const char*> kTypes[] = {
      {".gif", "image/gif"},       {".jpg", "image/jpeg"},    {".jpeg", "image/jpeg"},
      {".png", "image/png"},       {".svg", "image/svg+xml"}, {".txt", "text/plain"},
      {".htm", "text/html"},       {".html", "text/html"},    {".pdf", "application/pdf"},
      {".xml", "application/xml"},
  };
  const Welm::CStringT ending = path.substr(std::min(path.rfind('.'), path.size()));
  for (const auto& [extension, type] : kTypes) {
    if (ending.CompareNoCase(extension) == 0) return type;
  }
  return "application/octet-stream";
}

}  // namespace

bool FormBody::HasFiles() const {
  if (m_info.method == kGet || m_info.postData) return false;  // no form goes out
  return !m_info.uploadFiles.empty() || !m_info.formParts.empty() || !m_info.formItems.empty();
}

bool FormBody::IsEmpty() const {
  return m_info.params.empty() && !HasFiles();
}

bool FormBody::Open(const std::function<bool()>& isGivenUp) {
  m_files.clear();
  m_headerLines.clear();
  m_params.clear();
  for (const Welm::CStringT& path : m_info.uploadFiles) {
    if (!OpenFile("file", path, ContentTypeOf(path))) return false;
  }
  for (const HttpFormPart& part : m_info.formParts) {
    if (!OpenPart(part) || !AddHash(m_files.back(), part.digestParam, isGivenUp)) return false;
  }
  m_encrypted = m_files.size();
  for (const HttpFormItem& item : m_info.formItems) {
    if (!OpenEncrypted(item)) return false;
  }
  return true;
}

bool FormBody::OpenFile(const Welm::CStringT& name, const Welm::CStringT& path,
                        const Welm::CStringT& contentType) {
  auto stream = std::make_unique<CQuroFileStream>(path);
  if (!stream->IsOpen()) {
    Welm::Log(Welm::LogLevel::Info, "[FormBody] failed to open file: ", FileNameOf(path),
              " OS errno: ", errno);
    return false;
  }
  AddPart({name, FileNameOf(path), contentType, std::move(stream)});
  return true;
}

bool FormBody::OpenPart(const HttpFormPart& part) {
  if (!part.data) return OpenFile(part.name, part.path, part.contentType);
  AddPart({part.name, FileNameOf(part.path), part.contentType,
           std::make_unique<CQuroFileData>(*part.data)});
  return true;
}

bool FormBody::OpenEncrypted(const HttpFormItem& item) {
  auto stream = std::make_unique<crypto::WelmEncFileStream>();
  if (!stream->InitWith(Welm::EncryptAlg(item.algorithm), item.key, item.iv, item.blockSize,
                        item.path)) {
    Welm::Log(Welm::LogLevel::Info, "[FormBody] failed to encrypt file: ", FileNameOf(item.path));
    return false;
  }
  AddPart({item.fieldName, item.fileName, item.contentType,
           std::make_unique<EncryptedFileStream>(std::move(stream))});
  return true;
}

void FormBody::AddPart(FilePart part) {
  part.size = part.stream->GetSize();
  m_files.push_back(std::move(part));
}

/// Servers check what they received against these headers. Very large files go without.
bool FormBody::AddHash(const FilePart& part, const Welm::CStringT& digestParam,
                       const std::function<bool()>& isGivenUp) {
  const bool hasHeaders = part.size <= kLargestHashed;
  if (!hasHeaders && digestParam.empty()) return true;
  crypto::Sha256Stream hash;
  std::string block(kHashStep, 0), digest;
  for (int64_t left = part.size; left > 0;) {
    if (isGivenUp()) return true;
    const size_t wanted = size_t(std::min<int64_t>(left, kHashStep));
    if (part.stream->Read(block.data(), 1, wanted) != wanted) return false;
    hash.Add({block.data(), wanted});
    left -= wanted;
  }
  hash.Finish(digest);
  const Welm::CStringT text = crypto::ToHex(digest);
  if (!digestParam.empty()) {
    m_params.insert(m_info.params.begin(), m_info.params.end());
    m_params[digestParam] = text;
    m_params["length"] = std::to_string(part.size);
  }
  if (!hasHeaders) return true;
  m_headerLines.push_back("Quro-File-Size: " + std::to_string(part.size));
  m_headerLines.push_back("Quro-File-SHA256: " + text);
  return true;
}

curl_mime* FormBody::Build(CURL* handle) {
  curl_mime* form = curl_mime_init(handle);
  for (size_t i = 0; i < m_encrypted; ++i) BuildFile(form, m_files[i]);
  if (m_info.uploadFiles.empty() || m_info.paramsWithFiles) BuildParams(form);
  for (size_t i = m_encrypted; i < m_files.size(); ++i) BuildFile(form, m_files[i]);
  return form;
}

void FormBody::BuildParams(curl_mime* form) const {
  for (const auto& [name, value] : m_params.empty() ? m_info.params : m_params) {
    curl_mimepart* part = curl_mime_addpart(form);
    curl_mime_name(part, name.c_str());
    curl_mime_data(part, value.data(), value.size());
  }
}

void FormBody::BuildFile(curl_mime* form, FilePart& file) {
  SeekPart(&file, 0, SEEK_SET);
  curl_mimepart* part = curl_mime_addpart(form);
  curl_mime_name(part, file.name.c_str());
  curl_mime_filename(part, file.fileName.c_str());
  curl_mime_type(part, file.contentType.c_str());
  curl_mime_data_cb(part, file.size, ReadPart, SeekPart, nullptr, &file);
}

/// Sends exactly as much as was announced. A file that has become shorter ends the transfer: the
/// server would take the rest of the form for its missing bytes.
size_t FormBody::ReadPart(char* bytes, size_t size, size_t count, void* part) {
  auto* file = static_cast<FilePart*>(part);
  const size_t wanted = size_t(std::min<int64_t>(file->size - file->sent, int64_t(size * count)));
  if (wanted == 0) return 0;
  const size_t length = file->stream->Read(bytes, 1, wanted);
  file->sent += int64_t(length);
  return length == 0 ? CURL_READFUNC_ABORT : length;
}

int FormBody::SeekPart(void* part, curl_off_t offset, int whence) {
  auto* file = static_cast<FilePart*>(part);
  if (whence != SEEK_SET || file->stream->Seek(offset, SEEK_SET) != 0) return CURL_SEEKFUNC_FAIL;
  file->sent = offset;
  return CURL_SEEKFUNC_OK;
}

}  // namespace NV_webservice::httprequest
