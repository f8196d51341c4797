// New files and attachments, and what can be done to stored ones.
#include <json/value.h>

#include "areas/file_service/service.h"
#include "httprequest/transfer_library.h"
#include "platform/files.h"
#include "platform/json.h"
#include "platform/perf.h"

using namespace NV_webservice::httprequest;
using Text = Welm::CStringT;

namespace {

/// A member only for what is there.
template <class Value>
void Set(Json::Value& json, const char* name, const std::optional<Value>& value) {
  if (value) json[name] = *value;
}

Json::Value MetaOf(const FileUploadParams_s& p) {
  Json::Value meta(Json::objectValue);
  if (p.meta) {
    Set(meta, "open", p.meta->open);
    Set(meta, "ownerId", p.meta->ownerId);
    Set(meta, "ownerType", p.meta->ownerType);
    Set(meta, "dmFileInMeeting", p.meta->dmFileInMeeting);
    Set(meta, "cmcChannel", p.meta->cmcChannel);
  }
  if (p.subChannelType) meta["subChannelType"] = p.subChannelType;
  if (!p.draft.empty()) meta["createNew"] = meta["draft"] = true;
  return meta;
}

Text ContextOf(const FileUploadContext& context) {
  if (context.type.empty()) return {};
  Json::Value json;
  json["type"] = context.type;
  json["id"] = context.id;
  json["srvId"] = context.srvId;
  json["timeStamp"] = context.timeStamp.empty() ? std::to_string(Welm::Time::Now().ToTimeTInMS())
                                                : std::string(context.timeStamp);
  if (!context.flag.empty()) json["flag"] = context.flag;
  return Welm::WriteJson(json);
}

/// Empty without any.
Text OpsOf(const std::vector<FileUploadOp_s>& ops) {
  if (ops.empty()) return {};
  constexpr const char* kNames[] = {"transcode", "frame", "preview", "dump"};
  Json::Value list(Json::arrayValue);
  for (const FileUploadOp_s& op : ops) {
    Json::Value json;
    json["op"] = uint32_t(op.op) < std::size(kNames) ? kNames[op.op] : "";
    Set(json, "output", op.output);
    Set(json, "size", op.size);
    Set(json, "offset", op.offset);
    Set(json, "ac", op.ac);
    Set(json, "ar", op.ar);
    list.append(json);
  }
  return Welm::WriteJson(list);
}

Text AttachmentsOf(const std::vector<FileUploadAttachment_s>& attachments) {
  if (attachments.empty()) return {};
  Json::Value list(Json::arrayValue);
  for (const FileUploadAttachment_s& attachment : attachments) {
    list.append(Welm::ObjectOf({{"type", attachment.type},
                                {"subType", attachment.subType},
                                {"attachmentLocation", attachment.attachmentLocation}}));
  }
  return Welm::WriteJson(list) + "\n";
}

Text IdWithoutBraces(const CHttpRequest& request) {
  const Text& id = request.GetRequestID();
  return id.size() >= 2 && id.front() == '{' ? Text(id.substr(1, id.size() - 2)) : id;
}

/// By the file's extension; empty when nobody knows it.
Text ContentTypeOf(const CHttpRequest& request, const Text& path) {
  Text extension = Welm::CFileName(path).GetExtension(true), type;
  Welm::welm_astr_lwr(extension);
  if (extension == ".jpeg") return "image/jpeg";
  request.GetMimeTypeForFile(extension, type);
  return type;
}

/// Everything is said twice: to the server, and to the library that sends large files in parts.
RequestPtr CreateUploadFileRequest(FilePlace& at, const FileUploadParams_s& p) {
  const bool isDraft = !p.draft.empty();
  FileDraft draft(at, FileCall::kUpload, kPost, at.Server(p.server), "qurofile/upload");
  CHttpRequest& request = draft.Request();
  Json::Value meta = MetaOf(p);
  const Text ops = OpsOf(p.ops);
  const Text contentType = at.isPhone ? ContentTypeOf(request, p.localPath) : Text("text/plain");

  draft.Version().AttributeIfSet("aesAlg", p.cipher.algorithm);
  if (p.chatMsgType != -1) draft.Attribute("ChatMsgType", std::to_string(p.chatMsgType));
  draft.AttributeIfSet("file_source", p.fileSource);
  if (p.business == FileBusiness::kCustomEmoji && !p.businessCode.empty()) {
    draft.Attribute("businessCode", p.businessCode);
  }
  if (p.isSubChat) draft.Attribute("subChat", "true");
  draft.Flag("validate", p.validate)
      .Business(p.business)
      .Flag("dup", isDraft)
      .Flag("draft", isDraft)
      .FileName(p.localPath);
  if (p.channel) draft.Query("channel", p.channel);
  if (p.noPreview) draft.Query("mkpreview", 0);
  draft.Flag("encrypt", p.encrypt);
  if (p.isReplyFile) draft.Attribute("replyFile", "true");
  if (!ops.empty()) draft.Query("ops", Escaped(ops));

  draft.Header("X-Quro-Userjid", p.userJid)
      .Header("X-Quro-Guid", IdWithoutBraces(request))
      .Header("X-Quro-Session", isDraft ? Text() : p.sessionJid)
      .HeaderIfSet("X-Quro-Pre-Session", p.preSessionJid)
      .HeaderIfSet("X-Quro-Account", p.account)
      .HeaderIfSet("X-Quro-Context", ContextOf(p.context))
      .HeaderIfSet("Quro-File-Meta", meta.empty() ? Text() : Text(Welm::WriteJson(meta)))
      .Needs(p.localPath)
      .Needs(contentType)
      .File("source", p.localPath, p.cipher, contentType)
      .Param("attachs", AttachmentsOf(p.attachments))
      .Token("qmk", p.qmkToken)
      .Bearer(p.bearerToken)
      .Progress(p.progress)
      .FreshConnection(p.freshConnection)
      .Policy();
  if (p.authorization) draft.Header("Authorization", p.authorization->Reveal());

  if (!p.preSessionJid.empty()) meta["preSessionJid"] = p.preSessionJid;
  request.SetUploadFileInfo({.channelType = p.channel,
                             .fileName = Welm::CFileName(p.localPath).GetFileNamePart(),
                             .userJid = p.userJid,
                             .guid = IdWithoutBraces(request),
                             .shareJid = p.sessionJid,
                             .extra = p.extra,
                             .formName = "source",
                             .contentType = contentType,
                             .validate = p.validate,
                             .ops = Escaped(ops).text,
                             .metadata = meta});
  at.hub.context.AddClientID2Header(request);
  return draft.Finish();
}

RequestPtr CreateThirdPartyUploadRequest(FilePlace& at, const ThirdPartyUploadParams_s& p) {
  const Json::Value meta = Welm::ObjectOf({{"appId", p.appId},
                                           {"shareJid", p.shareJid},
                                           {"parentId", p.parentId},
                                           {"channelType", p.channelType}});
  FileDraft draft(at, FileCall::kUploadThirdParty, kPost, at.Server(p.server), "third/upload");
  return draft.Needs(p.localPath)
      .Version()
      .Query("validate", p.validate ? "true" : "false")
      .Business(p.business)
      .FileName(p.localPath)
      .Header("X-Quro-Userjid", p.userJid)
      .Header("X-Quro-Guid", IdWithoutBraces(draft.Request()))
      .Header("X-Quro-Session", p.sessionId)
      .Header("Quro-File-Meta", Welm::WriteJson(meta))
      .File("source", p.localPath, {})
      .Progress(p.progress)
      .FreshConnection(p.freshConnection)
      .Finish();
}

RequestPtr CreateUploadAttachmentRequest(FilePlace& at, const AttachmentUploadParams_s& p) {
  constexpr const char* kPaths[] = {"attach/", "attach/preview", "attach/format"};
  const auto kind = size_t(p.attachKind);
  return FileDraft(at, FileCall::kUploadAttachment, kPost, at.Server(p.server), "file")
      .Needs(p.localPath)
      .Segment(AsGiven(p.fileId))
      .Path(kPaths[kind < std::size(kPaths) ? kind : 0])
      .Version()
      .AttributeIfSet("aesAlg", p.cipher.algorithm)
      .Business(p.business)
      .FileName(p.localPath)
      .HeaderIfSet("X-Quro-Pre-Session", p.preSessionJid)
      .Param("attachSubType", p.attachSubType)
      .File("attachment", p.localPath, p.cipher)
      .Finish();
}

RequestPtr CreateUpdateFileRequest(FilePlace& at, const FileUpdateParams_s& p) {
  FileDraft draft(at, FileCall::kUpdate, kPost, at.Server(p.server), "qurofile/update");
  draft.Needs(p.fileName).Needs(p.localPath).Version().Business(p.business);
  if (p.updateKind & FileUpdateParams_s::kReplace) {
    draft.RefuseIf(!draft.Request().AddFormFile("source", p.localPath, "text/plain", "digest"));
  } else if (p.updateKind == FileUpdateParams_s::kRename) {
    draft.Param("fileName", p.fileName);
  }
  return draft.Param("fileId", p.fileId)
      .Param("extName", p.extName)
      .Param("replyFile", Text(p.isReplyFile ? "true" : ""))
      .HeaderIfSet("X-Quro-Session", p.sessionId)
      .HeaderIfSet("X-Quro-Pre-Session", p.preSessionJid)
      .Finish();
}

RequestPtr CreateDeleteFileRequest(FilePlace& at, const FileDeleteParams_s& p) {
  return FileDraft(at, FileCall::kDelete, kDelete, at.Server({.subKind = p.serverSubKind}), "file")
      .Segment(AsGiven(p.fileId))
      .Path("delete")
      .Version()
      .Business(p.business)
      .Flag("draft", p.draft)
      .Finish();
}

RequestPtr CreatePublicLinkRequest(FilePlace& at, const PublicLinkParams_s& p, const Text& server) {
  FileDraft draft(at, FileCall::kPublicLink, kGet, server, "file");
  draft.Needs(p.requiredText1)
      .Needs(p.requiredText2)
      .Segment(AsGiven(p.fileId))
      .Version()
      .Query("mode", "share")
      .Query("cdn", p.cdn ? "true" : "false");
  if (p.relativeExpire > 0) draft.Query("relative_expire", p.relativeExpire);
  return draft.Token("qmk", p.qmkToken).Policy().Finish();
}

}  // namespace

bool CQuroFileService::UploadFile(const FileUploadParams_s& file, Text& requestId) {
  constexpr Welm::PerfEvent kUpload{.file = 1};
  if (!Send(CreateUploadFileRequest(m_at, file), requestId)) return false;
  Measure(kUpload, file.telemetryValue, requestId);
  return true;
}

bool CQuroFileService::UploadFile3rdParty(const ThirdPartyUploadParams_s& file, Text& requestId) {
  return Send(CreateThirdPartyUploadRequest(m_at, file), requestId);
}

bool CQuroFileService::UploadAttachment(const AttachmentUploadParams_s& file, Text& requestId) {
  return Send(CreateUploadAttachmentRequest(m_at, file), requestId);
}

bool CQuroFileService::UpdateFile(const FileUpdateParams_s& file, Text& requestId) {
  return Send(CreateUpdateFileRequest(m_at, file), requestId);
}

bool CQuroFileService::DeleteFile(const FileDeleteParams_s& file, Text& requestId) {
  for (const auto& [id, fileId] : m_deletes) {
    if (fileId == file.fileId) return false;
  }
  if (!Send(CreateDeleteFileRequest(m_at, file), requestId)) return false;
  m_deletes[requestId] = file.fileId;
  return true;
}

bool CQuroFileService::GetPublicDownloadLink(const PublicLinkParams_s& file, Text& requestId) {
  const Text server = m_at.Server(file.server);
  return Send(CreatePublicLinkRequest(m_at, file, server), requestId, server);
}
