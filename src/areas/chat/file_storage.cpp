#include "areas/chat/file_storage.h"

#include <algorithm>

#include "core/constants.h"
#include "platform/json.h"
#include "requests/draft.h"
#include "requests/typed_row.h"
#include "web_service_host_app.h"

using namespace NV_webservice::httprequest;

namespace {

using R = FileStorageRequest;

struct Field {
  const char* name = nullptr;
  R::Text R::*text = nullptr;
};

/// A path below the service, the folder or file in it, and what is said and answered.
struct StorageRow {
  int32_t id;
  const char* path;
  R::Text R::*segment;
  Field query[2];
  Field body[6];
  Field reply[4];
};

constexpr Field kAppId{"appId", &R::appId}, kSessionJid{"sessionJid", &R::sessionJid},
    kStorageType{"storageType", &R::storageType}, kParentId{"parentId", &R::parentId},
    kTargetParentId{"targetParentId", &R::targetParentId}, kFileName{"fileName", &R::fileName},
    kFolderName{"folderName", &R::folderName}, kFolderId{"folderId", &R::folderId};

constexpr StorageRow kRows[] = {
    {kCreateStoredFile,
     "file/collaboration",
     nullptr,
     {},
     {kStorageType, kAppId, kSessionJid, kParentId, kFileName, {"fileType", &R::fileType}},
     {{"fileId", &R::fileId},
      {"location", &R::location},
      {"fileName", &R::createdFileName},
      {"provisionLink", &R::provisionLink}}},
    {kGetRootNodeInfo,
     "config/channelfolder",
     &R::sessionJid,
     {kStorageType, kAppId},
     {},
     {kFolderId}},
    {kGetFileTypes, "config/storage/fileTypes", &R::appId, {kStorageType}, {}, {}},
    {kRenameStoredFile, "file/name", &R::targetId, {}, {kFileName}, {}},
    {kMoveStoredFile, "file/parent", &R::targetId, {}, {kTargetParentId}, {}},
    {kCreateDownloadLink,
     "file/downloadlink",
     &R::targetId,
     {},
     {},
     {{"downloadUrl", &R::downloadUrl}}},
    {kCreateDirectLink, "file/directlink", &R::targetId, {}, {}, {{"directLink", &R::directLink}}},
    {kDeleteStoredFile, "file", &R::targetId, {}, {}, {}},
    {kCreateFolder,
     "folder",
     nullptr,
     {},
     {kStorageType, kAppId, kSessionJid, kFolderName, kParentId},
     {kFolderId}},
    {kRenameFolder, "folder/name", &R::targetId, {}, {kSessionJid, kFolderName}, {}},
    {kMoveFolder, "folder/parent", &R::targetId, {}, {kSessionJid, kTargetParentId}, {}},
    {kDeleteFolder, "folder", &R::targetId, {}, {kSessionJid}, {}},
};

const StorageRow* RowOf(const BaseRequest& typed) {
  const auto* const row = std::ranges::find(kRows, typed.m_typedRequestId, &StorageRow::id);
  return row == std::end(kRows) ? nullptr : row;
}

HttpMethod MethodOf(const R& r) {
  return r.method >= kPost && r.method <= kDelete ? HttpMethod(r.method) : kGet;
}

}  // namespace

RequestPtr FileStorage::BuildRequest(BaseRequest& typed) {
  const auto* const request = dynamic_cast<FileStorageRequest*>(&typed);
  const StorageRow* const row = RowOf(typed);
  auto* const host = m_hub.context.m_pAppInstance;
  if (!request || !row || !host) return nullptr;

  Draft draft(m_hub.context, MethodOf(*request),
              m_hub.context.Announce(host->GetAsyncIMServerURL()), "nws/asyncim/1.0/api",
              kTypedRequest);
  draft.Path(row->path);
  if (row->segment) draft.Segment(AsGiven(request->*row->segment));
  draft.Query("cv", kServiceVersion);
  for (const auto& [name, text] : row->query) {
    if (name) draft.Query(name, AsGiven(request->*text));
  }
  Json::Value body;
  for (const auto& [name, text] : row->body) {
    if (name) body[name] = std::string(request->*text);
  }
  if (request->method && !body.isNull()) draft.Json(body);
  return draft.Finish();
}

void FileStorage::ReadReply(BaseRequest& typed, Reply& reply) {
  constexpr int32_t kSessionExpired = 490;
  auto& r = static_cast<FileStorageRequest&>(typed);
  if (reply.Status() == kSessionExpired && reply.Request().GetHeaderFlags() &&
      m_hub.user.Owns(reply.Request())) {
    m_hub.session.ParkRequestAndUpdateSession(r, reply.Request());
    return;
  }
  const bool isGood = r.m_result == 0;
  if (!isGood) r.m_result = -1;
  if (reply.HasFailed() || reply.Body().empty()) return;
  const Json::Value* const json = reply.Json();
  if (!json) {
    if (isGood) r.m_result = kUnusableJson;
    return;
  }

  r.result = 0;
  Welm::Take(*json, {{"result", r.result}});
  if (r.result != 0) {
    Json::Value extra;
    Welm::Take(*json, {{"errorMessage", r.errorMessage}, {"extra", extra}});
    Welm::Take(extra, {{"authLink", r.authLink}});
  } else if (isGood) {
    Welm::Take(*json, {{"fileTypes", r.fileTypes}});
    for (const auto& [name, text] : RowOf(r)->reply) {
      if (name) Welm::Take(*json, {{name, r.*text}});
    }
  }
}
