#include "catalogue/files.h"

#include "areas/catalogue/catalogue.h"
#include "areas/catalogue/kept_body.h"
#include "platform/files.h"
#include "platform/json.h"
#include "qNet/url_request_client.h"
#include "requests/typed_row.h"
#include "requests/web_files.h"
#include "web_service_host_app.h"

namespace {

using NV_webservice::httprequest::CHttpRequest;
using NV_webservice::httprequest::kTypedRequest;

bool IsBeingLoaded(HubCore& core, const Welm::CStringT& url) {
  bool isFound = false;
  if (core.client) {
    core.client->VisitRunningRequests(
        [&](const CHttpRequest& request) { return isFound = request.GetURL() == url; });
  }
  return isFound;
}

RequestPtr CreateDownloadFromFileServerRequest(HubCore& core, DownloadFromFileServer& r) {
  RequestPtr request = GetWebFile(core.context, r.m_url, kTypedRequest)
                           .ToFile(r.m_localPath, r.m_downloadOption,
                                   {.extensionFromContentType = r.m_addsExtension,
                                    .keepPartialFile = r.m_keepsPartialFile,
                                    .replaceTarget = 1})
                           .Policy({.proxyAuthPolicy = 1, .unrestrictedAuth = 1})
                           .Common({.identity = r.m_addsCommonHeaders, .tokenKind = r.m_headerKind})
                           .Finish();
  if (!request || IsBeingLoaded(core, request->GetURL())) return nullptr;
  request->SetResumable();
  return request;
}

// The file service knows the user by his session, and its redirects lead to others.

Welm::CStringT FileServer(CNVWebServiceContext& context) {
  auto* const host = context.m_pAppInstance;
  return host ? context.Announce(host->GetFileServerURL(0)) : Welm::CStringT();
}

constexpr char kOriginHeader[] = "Quro-File-Origin";
constexpr char kLoginFollows[] = "redirect=support_auth";

/// After the upload, the service deletes the file in time.
Welm::CStringT ExpireAction(int32_t seconds) {
  Json::Value action;
  action["action"] = "expire";
  action["time"] = std::to_string(seconds);
  return "[" + Escaped(Welm::WriteJson(action)).text + "]";
}

Welm::CStringT ContentType(const CHttpRequest& request, const Welm::CStringT& path) {
  Welm::CStringT type;
  request.GetMimeTypeForFile(Welm::CFileName(path).GetExtension(true), type);
  return type.empty() ? Welm::CStringT("text/plain") : type;
}

RequestPtr CreateFileUploadRequest(CNVWebServiceContext& context, FileUploadRequest& r) {
  Draft draft = Post(context, FileServer(context), "qurofile/upload");
  draft.Needs(r.m_localPath)
      .Query("name", Escaped(Welm::CFileName(r.m_localPath).GetFileNamePart()));
  if (r.m_channel) draft.Query("channel", r.m_channel);
  RequestPtr request = draft.Query("filetype", r.m_fileType)
                           .Query("actions", AsGiven(ExpireAction(r.m_expiry)))
                           .Version()
                           .ReplyHeaders()
                           .Header(kOriginHeader, kLoginFollows)
                           .Policy({.holdSend = 1, .proxyAuthPolicy = 1})
                           .Common({.tokenKind = r.m_headerKind})
                           .Finish();
  if (!request) return nullptr;
  request->SetProgressSink(r.m_progressSink, r.m_progressTag);
  request->AddFormBuffer("file", r.m_localPath, ContentType(*request, r.m_localPath), r.m_data,
                         r.m_dataLength);
  return request;
}

void ReadUploadedFile(FileUploadRequest& r, Reply& reply) {
  if (r.m_result != 0) return;
  r.m_fileId.clear();
  reply.Request().GetResponseHeader("Quro-File-ID", r.m_fileId);
}

RequestPtr CreateFileShareLinkRequest(CNVWebServiceContext& context, FileShareLinkRequest& r) {
  return Get(context, FileServer(context), "file")
      .Segment(AsGiven(r.m_fileId))
      .Query("mode", "share")
      .Query("cdn", "false")
      .Query("with_domain", "true")
      .Query("relative_expire", r.m_relativeExpiry)
      .ReplyHeaders()
      .Header(kOriginHeader, kLoginFollows)
      .Policy({.proxyAuthPolicy = 1, .unrestrictedAuth = 1})
      .Common({.tokenKind = r.m_headerKind})
      .Finish();
}

RequestPtr CreateRefreshShareKeyRequest(CNVWebServiceContext& context, RefreshShareKeyRequest& r) {
  return Post(context, "qp/share/refreshskey")
      .Needs(r.m_shareKey)
      .Version()
      .Param("skey", r.m_shareKey)
      .Finish();
}

constexpr TypedRow kRows[] = {
    Row<CreateDownloadFromFileServerRequest>(51, TakeTransferResult),
    Row<CreateFileUploadRequest>(52, FromReply<ReadUploadedFile>),
    Row<CreateFileShareLinkRequest>(53, FromReply<KeepBody<&FileShareLinkRequest::m_link>>),
    Row<CreateRefreshShareKeyRequest>(102),
};

}  // namespace

const std::span<const TypedRow> g_fileRequests = kRows;
