#include <file.pb.h>

#include "areas/chat/files/chat_files.h"
#include "areas/chat/files/messages.h"
#include "crypto/encodings.h"
#include "platform/json.h"
#include "records/chat_files_proto.h"
#include "result_codes.h"
#include "web_service_host_app.h"

using namespace com::norvane::webapp::proto;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

constexpr Conduct kFiles{.unreadable = Notice::Before, .isSentAgain = true};

template <class Message, auto operation>
void TellFile(const ClassicReplyOf<Message>& r) {
  r.hub.sinks.Notify(operation, r.id, r.code, Text(r.message.fileid()));
}

/// With these the server finds the user, who may have no account there.
Draft& AddGuestKeys(Draft& draft, const Text& qmk, const Text& utk) {
  if (!qmk.empty()) draft.Cookie("qmk", qmk);
  if (!utk.empty()) draft.Cookie("utk", utk);
  return draft;
}

}  // namespace

Draft ChatFiles::ToMessaging(int32_t type, std::string_view path, const Text& server) const {
  auto* const host = m_hub.context.m_pAppInstance;
  const bool isChosen = !server.empty() || !host;
  return Post(m_hub.context,
              isChosen ? WithHttps(server) : m_hub.context.Announce(host->GetAsyncIMServerURL()),
              path, type);
}

Draft ChatFiles::ToFiles(int32_t type, std::string_view path) const {
  auto* const host = m_hub.context.m_pAppInstance;
  const Text server = host ? host->GetFileServerURL(m_hub.useStoredServerURL) : Text();
  return Post(m_hub.context, m_hub.context.Announce(server), path, type);
}

// Lists

bool ChatFiles::ListFileInfo(const CListFileInfoRequest& request, Text& requestId) {
  constexpr int32_t kType = 88, kOfUser = 4, kOfSession = 6;
  const bool isKnownToChat = request.listKind == kOfUser || request.listKind == kOfSession;
  Draft draft = isKnownToChat ? ToMessaging(kType, "nws/asyncim/1.0/proto/file/list")
                              : ToFiles(kType, "userfiles/list");
  return Submit(m_hub, requestId, draft.Proto(Message<ListFileRequestProto>(request)));
}

bool ChatFiles::ListFileByID(const CListFileByIDRequest& request, Text& requestId) {
  constexpr Welm::PerfEvent kListFile{.file = 5};
  Draft draft = ToMessaging(93, "nws/asyncim/1.0/proto/file/fetch");
  if (!Submit(m_hub, requestId, draft.Proto(Message<getFileRequestProto>(request)))) return false;
  CWelmPerfTelemetry::AddPerfTelemetryStartWithID(kListFile, {}, requestId);
  return true;
}

constexpr ClassicRowOf<ListFileResponseProto> kLists[] = {
    {88, "NVWS::RDFListFileInfo", kFiles, Tell<CListFileInfoResponse, &Sink::OnListFileInfoDone>},
    {93, "NVWS::RDFListFileByID", kFiles, Tell<CListFileInfoResponse, &Sink::OnListFileInfoDone>},
};

bool ChatFiles::ListFileAttach(const CListFileAttachRequest& request, Text& requestId) {
  Draft draft = ToFiles(412, "userfiles/attachs");
  return Submit(m_hub, requestId, draft.Proto(Message<ListFileAttachRequestProto>(request)));
}

constexpr ClassicRowOf<ListFileAttachResponseProto> kAttachments[] = {
    {412, "NVWS::RDFListFileAttach", kFiles,
     Tell<CListFileAttachInfoResponse, &Sink::OnListFileAttachDone>},
};

// Who may see a file

bool ChatFiles::ShareFile(const CShareFileRequest& request, Text& requestId) {
  if (request.shareMode == 0) {
    Draft draft = ToMessaging(89, "nws/asyncim/1.0/proto/file/share", request.serverUrl);
    return Submit(m_hub, requestId, draft.Proto(Message<ShareFileRequestProto>(request)));
  }
  Draft draft = ToMessaging(94, "nws/asyncim/1.0/proto/file/unshare", request.serverUrl);
  UnshareFileRequestProto message;
  UnshareFile::Write(request, message);
  AddGuestKeys(draft, request.qmkCookie, request.utkCookie).Proto(message);
  return Submit(m_hub, requestId, draft);
}

constexpr ClassicRowOf<ShareFileResponseProto> kShares[] = {
    {89, "NVWS::RDFShareFile", kFiles, TellFile<ShareFileResponseProto, &Sink::OnShareFileDone>},
};
constexpr ClassicRowOf<UnshareFileResponseProto> kUnshares[] = {
    {94, "NVWS::RDFUnshareFile", kFiles,
     TellFile<UnshareFileResponseProto, &Sink::OnUnshareFileDone>},
};

bool ChatFiles::ShareFiles(const CShareFilesRequest& request, Text& requestId) {
  if (request.shareMode == 0) {
    Draft draft = ToMessaging(417, "nws/asyncim/1.0/proto/file/multishare", request.serverUrl);
    return Submit(m_hub, requestId, draft.Proto(Message<MultiShareRequestProto>(request)));
  }
  Draft draft = ToMessaging(418, "nws/asyncim/1.0/proto/file/multiunshare", request.serverUrl);
  MultiUnshareRequestProto message;
  UnshareFiles::Write(request, message);
  AddGuestKeys(draft, request.qmkCookie, request.utkCookie).Proto(message);
  return Submit(m_hub, requestId, draft);
}

static void TellShared(const ClassicReplyOf<MultiShareResponseProto>& r) {
  constexpr Welm::PerfEvent kShareFile{.file = 3};
  CWelmPerfTelemetry::AddPerfTelemetryEndWithID(kShareFile, {}, r.id);
  Tell<CMultiShareResponse, &Sink::OnShareFilesDone>(r);
}

constexpr ClassicRowOf<MultiShareResponseProto> kMultiShares[] = {
    {417,
     "NVWS::RDFMultiShareFile",
     {.unreadable = Notice::Before, .isSentAgain = true, .isUnnoticed = true},
     TellShared},
};

static void TellUnshared(const ClassicReplyOf<MultiUnshareResponseProto>& r) {
  const std::vector<Text> ids(r.message.successfileids().begin(), r.message.successfileids().end());
  r.hub.sinks.Notify(&Sink::OnUnshareFilesDone, r.id, r.code, ids);
}

constexpr ClassicRowOf<MultiUnshareResponseProto> kMultiUnshares[] = {
    {418, "NVWS::RDFMultiUnshareFile", kFiles, TellUnshared},
};

bool ChatFiles::RefreshFiles(const CRefreshFilesRequest& request, Text& requestId) {
  Json::Value ids;
  for (const Text& id : request.fileIds) ids.append(std::string(id));
  Json::Value body;
  body["fileIds"] = ids;
  Draft draft = ToFiles(419, "api/file/appendant/refreshscope");
  return Submit(m_hub, requestId, draft.Json(body).EndsWithOwner());
}

// Copies and names

bool ChatFiles::DuplicateFile(const CDuplicateFileRequest& request, Text& requestId) {
  Draft draft = ToMessaging(95, "nws/asyncim/1.0/proto/file/clone");
  return Submit(m_hub, requestId, draft.Proto(Message<CreateFileByIdRequestProto>(request)));
}

constexpr ClassicRowOf<CreateFileByIdResponseProto> kCopies[] = {
    {95, "NVWS::RDFDuplicateFile", kFiles,
     Tell<CDuplicateFileResponse, &Sink::OnDuplicateFileDone>},
};

constexpr int32_t kRename = 90;

bool ChatFiles::RenameFile(const RenameFileParams_s& params, Text& requestId) {
  Draft draft = ToFiles(kRename, "file");
  draft.Segment(AsGiven(params.fileId))
      .Path("rename")
      .Segment(Escaped(params.newName))
      .ReplyHeaders();
  return Submit(m_hub, requestId, draft);
}

/// What the file is called now stands in the headers.
static void ReadNewName(HubCore& hub, Completions::CHttpRequest& request, bool failed) {
  constexpr int32_t kSessionRefused = 490;
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFRenameFile");
  hub.OnHttpRequestFinished(request, failed);
  const int32_t status = request.GetHttpStatus();
  if (!failed && status == kSessionRefused && hub.session.OnRequestDone(request)) return;
  Text escaped, id;
  std::string name;
  int32_t code = failed ? ResultCode::kNoReply : int32_t(request.GetErrorCode());
  if (!failed && status == 200) {
    code = 0;
    request.GetResponseHeader("Quro-File-Name", escaped);
    request.GetResponseHeader("Quro-File-ID", id);
    crypto::UrlUnescape(escaped, name);
  }
  hub.sinks.Notify(&Sink::OnRenameFileDone, request.GetRequestID(), code, Text(name), id);
}

ChatFiles::ChatFiles(HubCore& hub) : m_hub(hub) {
  AddCalls(hub, kLists);
  AddCalls(hub, kShares);
  AddCalls(hub, kUnshares);
  AddCalls(hub, kMultiShares);
  AddCalls(hub, kMultiUnshares);
  AddCalls(hub, kCopies);
  AddCalls(hub, kAttachments);
  hub.completions.Add(kRename, std::bind_front(ReadNewName, std::ref(hub)));
  AddSearches();
}
