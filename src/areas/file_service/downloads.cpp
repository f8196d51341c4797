// Files, their previews and attachments, and parts of files.
#include "areas/file_service/service.h"
#include "crypto/encodings.h"
#include "platform/perf.h"
#include "qNet/url_request_client.h"

using namespace NV_webservice::httprequest;
using Text = Welm::CStringT;

namespace {

/// What the service does with files of the chat when the client brings no key of its own.
bool IsDecryptedByService(FileBusiness business) {
  return business == FileBusiness::kImChat || business == FileBusiness::kIm;
}

RequestPtr CreateDownloadRequest(FilePlace& at, const FileDownloadParams_s& p) {
  const bool hasId = !p.fileId.empty();
  const Text target = SanitizeDownloadPath(p.localPath);
  FileDraft draft(at, p.preview ? FileCall::kPreview : FileCall::kDownload, kGet,
                  at.Server(p.server), hasId ? "file" : "qurofile/download");
  if (hasId) {
    draft.Segment(AsGiven(p.fileId)).Version();
  } else {
    draft.Needs(p.objectKey).Version().Query("objkey", AsGiven(p.objectKey));
  }
  if (p.burst) draft.Query("burst", 1);
  if (p.preview) draft.Query("preview", 1);
  draft.Business(p.business);
  if (p.qmkToken.IsEmpty() ? IsDecryptedByService(p.business) : p.decrypt) {
    draft.Query("decryptType", 1);
  }
  for (const uint32_t channel : p.channels) draft.Query("channel", channel);

  draft
      .ToFile(target, p.overwrite,
              ResponseOptions{.extensionFromContentType = p.appendExtension,
                              .keepPartialFile = p.keepPartialFile})
      .Decrypt(target, p.cipher)
      .HeaderIfSet("x-qm-username", crypto::ToBase64(p.userName))
      .HeaderIfSet("x-qm-remote-addr", p.remoteAddress)
      .HeaderIfSet("X-Quro-Session", p.sessionId)
      .Token("qck", p.qckToken)
      .Token("qmk", p.qmkToken)
      .Bearer(p.authToken);
  if (at.isPhone) draft.Bearer(p.phoneBearerToken);
  constexpr int32_t kNoAccessKey = 6;
  return draft.Bearer(p.bearerToken)
      .Common(HeaderChoice{.tokenKind = p.extraHeaders ? kNoAccessKey : 0})
      .Progress(p.progress)
      .FreshConnection(p.freshConnection)
      .Policy(p.unrestrictedAuth)
      .Finish();
}

/// Somebody else may have worded the address.
RequestPtr CreateDownloadFromURLRequest(FilePlace& at, const FileDownloadParams_s& p) {
  const Text target = SanitizeDownloadPath(p.localPath);
  return FileDraft(at, FileCall::kDownloadLink, kGet, p.downloadURL, "")
      .ToFile(target, p.overwrite, ResponseOptions{.replaceTarget = p.replaceExisting})
      .Decrypt(target, {p.cipher.key, p.cipher.iv, 1})
      .HeaderIfSet("X-Quro-Session", p.sessionId)
      .Token("qmk", at.hub.context.ForServer(p.downloadURL, p.qmkToken))
      .Progress(p.progress)
      .Finish();
}

/// Without a kind its place in the path stays empty.
std::string AttachmentPath(AttachmentKind kind) {
  if (kind == AttachmentKind::kPreview) return "attach/preview";
  return kind == AttachmentKind::kFormat ? "attach/format" : "attach/";
}

RequestPtr CreateDownloadAttachmentRequest(FilePlace& at, const AttachmentDownloadParams_s& p) {
  const bool isEmoji = p.business == FileBusiness::kCustomEmoji && !p.emojiName.empty();
  const Text& name = isEmoji ? p.emojiName : p.attachName;
  const Text target = SanitizeDownloadPath(p.localPath);
  FileDraft draft(at, FileCall::kDownloadAttachment, kGet, at.Server(p.server), "file");
  draft.Segment(AsGiven(p.fileId)).Path(AttachmentPath(p.attachKind) + "/");
  if (!name.empty()) draft.Segment(AsGiven(name));  // a preview needs none
  draft.Version().Flag("match", p.match).Business(p.business);
  if (IsDecryptedByService(p.business)) draft.Query("decryptType", 1);
  if (at.isPhone) draft.Bearer(p.phoneBearerToken);
  return draft.ToFile(target, 1, ResponseOptions{})
      .Decrypt(target, p.cipher)
      .HeaderIfSet("x-qm-remote-addr", p.remoteAddress)
      .Token("qmk", p.qmkToken)
      .Progress({p.progress})
      .Policy()
      .Finish();
}

RequestPtr CreateDownloadToBufferRequest(FilePlace& at, const DownloadToBufferParams_s& p) {
  FileDraft draft(at, FileCall::kDownloadToBuffer, kGet, p.url, "");
  draft.RefuseIf(p.rangeLength == 0 || !p.sink).NoCommonHeaders();
  CHttpRequest& request = draft.Request();
  request.SetDownload("", 0);
  request.SetDownloadRange(p.rangeOffset, p.rangeLength);
  request.SetConnectionPolicy(ConnectionPolicy::ForBuilders());
  at.hub.context.AddPreSigHeader(request);
  return draft.Finish();
}

}  // namespace

bool CQuroFileService::DownloadFile(const FileDownloadParams_s& file, Text& requestId) {
  constexpr Welm::PerfEvent kDownload{.file = 7};
  if (!Send(CreateDownloadRequest(m_at, file), requestId)) return false;
  Measure(kDownload, file.telemetryValue, requestId);
  return true;
}

bool CQuroFileService::DownloadFileFromURL(const FileDownloadParams_s& file, Text& requestId) {
  return Send(CreateDownloadFromURLRequest(m_at, file), requestId);
}

bool CQuroFileService::DownloadAttachment(const AttachmentDownloadParams_s& file, Text& requestId) {
  return Send(CreateDownloadAttachmentRequest(m_at, file), requestId);
}

bool CQuroFileService::DownloadToBuffer(const DownloadToBufferParams_s& range, Text& requestId) {
  RequestPtr request = CreateDownloadToBufferRequest(m_at, range);
  if (!request) return false;
  const auto buffer = std::make_shared<CFileServiceSinkDelegate>(range.sink);
  request->SetBufferSink(buffer);
  if (!Send(std::move(request), requestId)) return false;
  m_buffers[requestId] = buffer;
  return true;
}
