// How a request to the file service is written: a Draft that knows what all of them have in common.
//
//   FileDraft(at, FileCall::kDelete, kDelete, at.Server({.subKind = p.serverSubKind}), "file")
//       .Segment(p.fileId).Path("delete").Version().Business(p.business).Finish();
#pragma once

#include <map>

#include "areas/file_service/links.h"
#include "core/hub_core.h"
#include "requests/draft.h"

enum class FileCall : uint8_t {
  kUpload,
  kUploadThirdParty,
  kDownload,
  kPreview,
  kDownloadLink,
  kDelete,
  kUploadAttachment,
  kDownloadAttachment,
  kUpdate,
  kDownloadToBuffer,
  kPublicLink,
};

/// The type of a call's requests, by which their replies are told apart.
int32_t TypeOf(FileCall call, bool isPhone);

/// Who asks: the chat or the phone, each with the host's objects that it has been given.
struct FilePlace {
  HubCore& hub;
  const bool isPhone;
  std::map<IQPAdvDownloadingProgress*, std::shared_ptr<ProgressLink>> progress = {};

  /// The address that the host chooses; empty when there is none.
  Welm::CStringT Server(const FileServer& server);
  IQPAdvDownloadingProgress* LinkTo(IQPAdvDownloadingProgress* sink);
};

/// The path of a download as it may be used: without steps to a folder above.
Welm::CStringT SanitizeDownloadPath(Welm::CStringT path);

class FileDraft {
 public:
  using HttpMethod = NV_webservice::httprequest::HttpMethod;

  FileDraft(FilePlace& at, FileCall call, HttpMethod method, const Welm::CStringT& server,
            std::string_view path);

  // The verbs of Draft.

  template <class... A>
  FileDraft& Needs(const A&... a) {
    return m_draft.Needs(a...), *this;
  }
  template <class... A>
  FileDraft& Path(const A&... a) {
    return m_draft.Path(a...), *this;
  }
  template <class... A>
  FileDraft& Segment(const A&... a) {
    return m_draft.Segment(a...), *this;
  }
  template <class... A>
  FileDraft& Query(const A&... a) {
    return m_draft.Query(a...), *this;
  }
  template <class... A>
  FileDraft& Param(const A&... a) {
    return m_draft.Param(a...), *this;
  }
  template <class... A>
  FileDraft& Header(const A&... a) {
    return m_draft.Header(a...), *this;
  }
  template <class... A>
  FileDraft& HeaderIfSet(const A&... a) {
    return m_draft.HeaderIfSet(a...), *this;
  }
  template <class... A>
  FileDraft& ToFile(const A&... a) {
    return m_draft.ToFile(a...), *this;
  }
  template <class... A>
  FileDraft& Common(const A&... a) {
    return m_draft.Common(a...), *this;
  }
  FileDraft& NoCommonHeaders() { return m_draft.NoCommonHeaders(), *this; }
  FileDraft& RefuseIf(bool refused) { return m_draft.RefuseIf(refused), *this; }

  // Behind the path.

  FileDraft& Version();
  FileDraft& Business(FileBusiness business);
  /// "name=true", or nothing.
  FileDraft& Flag(std::string_view name, bool isOn) { return isOn ? Query(name, "true") : *this; }
  /// "attr=name:value"
  FileDraft& Attribute(std::string_view name, std::string_view value);
  FileDraft& AttributeIfSet(std::string_view name, int64_t value) {
    return value ? Attribute(name, std::to_string(value)) : *this;
  }
  /// The name of the file, without its folder.
  FileDraft& FileName(const Welm::CStringT& path);

  // Who asks.

  FileDraft& Token(const char* cookie, const Welm::CSensitiveStringT& token);
  FileDraft& Bearer(const Welm::CSensitiveStringT& token);
  /// The phone's redirects lead to servers that want to see its login.
  FileDraft& Policy(bool loginFollows = false);

  // The transfer.

  FileDraft& Progress(const FileProgress& progress);
  FileDraft& FreshConnection(bool isWanted);
  /// The file goes into that field of the form, encrypted when there are a key and an IV.
  FileDraft& File(const char* field, const Welm::CStringT& path, const FileCipher& cipher,
                  const Welm::CStringT& contentType = "text/plain");
  /// What comes is decrypted. Without a key it stays as it is.
  FileDraft& Decrypt(const Welm::CStringT& target, const FileCipher& cipher);

  NV_webservice::httprequest::CHttpRequest& Request() { return m_draft.Request(); }
  RequestPtr Finish() { return m_draft.Finish(); }

 private:
  FilePlace& m_at;
  Draft m_draft;
};
