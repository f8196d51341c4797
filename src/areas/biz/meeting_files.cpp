#include "biz/meeting_files.h"

#include "areas/biz/biz_row.h"
#include "httprequest/url_parts.h"
#include "platform/json.h"
#include "requests/web_files.h"

using Welm::Take;
using namespace NV_webservice::httprequest;

void ReadJson(const Json::Value& json, qSharedLinkItem& link) {
  Take(json, {{"link", link.m_link},
              {"shareUserName", link.m_shareUserName},
              {"shareTime", link.m_shareTime},
              {"type", link.m_type}});
  link.m_shareTime /= 1000;
}
void ReadJson(const Json::Value& json, qFileInfoItem& file) {
  Take(json, {{"fileId", file.m_fileId},
              {"ownerId", file.m_ownerId},
              {"ownerJid", file.m_ownerJid},
              {"name", file.m_name},
              {"extName", file.m_extName},
              {"length", file.m_length}});
}

namespace {

constexpr char kMeetings[] = "udms/1.0/meeting";

/// A listing is known by its first page.
RequestPtr FinishPage(Draft& draft, Welm::CStringT& listRequestId) {
  RequestPtr request = draft.Finish();
  if (request && listRequestId.empty()) listRequestId = request->GetRequestID();
  return request;
}

RequestPtr AskStoreLink(HubCore& core, const qStoreShareLinkRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, kMeetings)
      .Segment(Escaped(r.m_meetingId))
      .Path("share_link")
      .Json(Welm::ObjectOf({{"link", r.m_link},
                            {"type", Json::Int64(r.m_type)},
                            {"shareUserId", r.m_shareUserId},
                            {"shareUserName", r.m_shareUserName},
                            {"shareTime", Json::Int64(r.m_shareTime)},
                            {"mmrToken", r.m_mmrToken.Reveal()}}))
      .Finish();
}

RequestPtr AskLinks(HubCore& core, qListMeetingSharedThirdFilesRequestEntity& r) {
  Draft draft = ToOwnDomain(core, kGet, r.m_domain, kMeetings);
  draft.Segment(Escaped(r.m_meetingId)).Path("share_link");
  if (r.m_size > 0) draft.Query("size", r.m_size);
  if (!r.m_pageToken.empty()) draft.Query("nextPageToken", Escaped(r.m_pageToken));
  return FinishPage(draft, r.m_listRequestId);
}
void ReadLinks(qListMeetingSharedThirdFilesRequestEntity& r, const Json::Value& reply) {
  if (reply.isMember("result")) {
    r.m_pageSize.clear();
    r.m_nextPageToken.clear();
    Take(reply["result"], {{"pageSize", r.m_pageSize},
                           {"nextPageToken", r.m_nextPageToken},
                           {"dataList", r.m_sharedLinks}});
  }
  Take(reply,
       {{"status", r.m_status}, {"errorCode", r.m_errorCode}, {"errorMessage", r.m_errorMessage}});
}

RequestPtr AskUpload(HubCore& core, const qFileUploadingRequestEntity& r) {
  Draft draft =
      r.m_addIdentityHeaders ? ToOwnDomain(core, kPost, r.m_url) : ToAnyURL(core, kPost, r.m_url);
  for (const auto& [name, value] : r.m_formFields) draft.Param(name.c_str(), value);
  for (const Welm::CStringT& path : r.m_uploadFilePaths) draft.UploadFile(path);
  if (r.m_formFieldsAsParts) draft.ParamsBesideFiles();
  return draft.NeverGiveUp().Finish();
}

RequestPtr AskDownload(HubCore& core, const qDownloadingFileRequestEntity& r) {
  const Welm::CStringT url = GetWebFile(core.context, r.m_url, kEmitterRequest).Request().GetURL();
  const bool hasKeys = !r.m_qak.IsEmpty() || !r.m_presig.IsEmpty() || !r.m_qmk.IsEmpty();
  Draft draft = r.m_addIdentityHeaders ? ToOwnDomain(core, kGet, url) : ToAnyURL(core, kGet, url);
  return draft.Needs(r.m_url)
      .RefuseIf(hasKeys && !IsHttps(url))
      .HeaderIfSet("qak", r.m_qak)
      .HeaderIfSet("x-qm-presig", r.m_presig)
      .CookieIfSet("qmk", r.m_qmk.View())
      .ToFile(r.m_downloadPath, 0,
              {.keepPartialFile = r.m_keepPartialFile,
               .replaceTarget = r.m_replaceTarget,
               .sha256 = r.m_computeSha256})
      .ReplyHeaders()
      .Finish();
}
void ReadDownload(qDownloadingFileRequestEntity& r, Reply& reply) {
  r.m_downloadComplete = reply.Request().IsDownloadComplete();
  r.m_fileSha256 = reply.Request().GetDownloadSha256();
  reply.Request().GetResponseHeader("Quro-File-SHA256", r.m_expectedSha256);
}

RequestPtr AskFiles(HubCore& core, qListFileInfoRequestEntity& r) {
  Json::Value page;
  page["sessionId"] = r.m_sessionId;
  page["pageSize"] = r.m_pageSize;
  page["type"] = r.m_type;
  if (!r.m_searchAfter.empty()) page["searchAfter"] = r.m_searchAfter;
  Draft draft = ToOwnDomain(core, kPost, r.m_url);
  draft.Needs(r.m_sessionId).RefuseIf(!core.context.m_pAppInstance).Json(page);
  return FinishPage(draft, r.m_listRequestId);
}
void ReadFiles(qListFileInfoRequestEntity& r, const Json::Value& reply) {
  std::vector<qFileInfoItem> files;
  Take(reply, {{"result", r.m_result},
               {"errorMessage", r.m_errorMessage},
               {"searchAfter", r.m_nextSearchAfter},
               {"files", files}});
  for (qFileInfoItem& file : files) {
    file.m_sessionId = r.m_sessionId;
    r.m_files.push_back(std::move(file));
  }
}

constexpr BizRow kRows[] = {
    Row<AskStoreLink>(BizOperation::StoreShareLink, kLeavesAgent),
    Row<AskLinks, ReadLinks>(BizOperation::ListMeetingSharedThirdFiles),
    Row<AskUpload>(BizOperation::FileUploading),
    Row<AskDownload, ReadDownload>(BizOperation::DownloadingFile, kReadsFailures),
    Row<AskFiles, ReadFiles>(BizOperation::ListFileInfo),
};

}  // namespace

const std::span<const BizRow> g_fileCalls = kRows;
