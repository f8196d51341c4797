// The form that carries files and parameters.
#pragma once

#include <curl/curl.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "httprequest/body_streams.h"
#include "httprequest/request_info.h"

namespace NV_webservice::httprequest {

class FormBody {
 public:
  explicit FormBody(const HttpRequestInfo& info) : m_info(info) {}

  /// Whether there is anything to send; without it a POST goes out empty.
  bool IsEmpty() const;
  /// Forms with files take their time: such a request has no timeout, and `Open` runs on the file
  /// thread.
  bool HasFiles() const;

  /// Opens and hashes the files, once. False when one can't be read: the request then fails with
  /// libcurl's code 26, before anything is sent. A large file takes long: what nobody waits for any
  /// more isn't hashed to its end.
  bool Open(const std::function<bool()>& isGivenUp);
  /// Closes the files, so that they can be deleted.
  void Close() { m_files.clear(); }

  /// Header lines that tell size and hash of the files. After `Open`.
  const std::vector<std::string>& HeaderLines() const { return m_headerLines; }

  /// The form of one attempt. The caller frees it after the transfer.
  curl_mime* Build(CURL* handle);

 private:
  struct FilePart {
    Welm::CStringT name, fileName, contentType;
    std::unique_ptr<Welm::IQuroFileStream> stream;
    int64_t size = 0;  // as announced to the server, whatever becomes of the file meanwhile
    int64_t sent = 0;
  };

  bool OpenFile(const Welm::CStringT& name, const Welm::CStringT& path,
                const Welm::CStringT& contentType);
  bool OpenPart(const HttpFormPart& part);
  bool OpenEncrypted(const HttpFormItem& item);
  void AddPart(FilePart part);
  bool AddHash(const FilePart& part, const Welm::CStringT& digestParam,
               const std::function<bool()>& isGivenUp);

  void BuildParams(curl_mime* form) const;
  static void BuildFile(curl_mime* form, FilePart& part);

  static size_t ReadPart(char* bytes, size_t size, size_t count, void* part);
  static int SeekPart(void* part, curl_off_t offset, int whence);

  const HttpRequestInfo& m_info;
  std::vector<FilePart> m_files;  // in the order of the form; the encrypted ones follow the params
  size_t m_encrypted = 0;         // the index of the first encrypted one
  std::vector<std::string> m_headerLines;
  std::map<Welm::CStringT, Welm::CStringT> m_params;  // with hashes of files, if any are told so
};

}  // namespace NV_webservice::httprequest
