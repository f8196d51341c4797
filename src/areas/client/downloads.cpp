// Files that the client wants from the web.
#include "areas/client/client_services.h"
#include "requests/classic_call.h"
#include "requests/web_files.h"

using namespace NV_webservice::httprequest;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

enum Type : int32_t { kDownload = 17, kWatchedDownload = 24, kDownloadByUrl = 96 };

/// What the caller gives goes to the server that he names.
void AddKeys(Draft& draft, const DownloadOptions_s& options) {
  if (options.useCommonHeaders) {
    draft.Common({.tokenKind = options.headerKind});
  } else {
    draft.NoCommonHeaders();
  }
  draft.HeaderIfSet("qak", options.qak).HeaderIfSet("x-qm-presig", options.preSignature);
  if (!options.qmk.IsEmpty()) draft.Cookie("qmk", options.qmk.View());
}

void Tell(HubCore& hub, const CHttpRequest& request, int32_t code) {
  hub.sinks.Notify(&Sink::OnDownloadFileDone, request.GetRequestID(), request.GetDownloadFilePath(),
                   code);
}

}  // namespace

bool ClientServices::DownloadingFile(const Text& url, const Text& path, Text& requestId,
                                     const DownloadOptions_s& options) {
  Draft draft = GetWebFile(m_hub.context, url, kDownload);
  draft.ToFile(path, 0, {.replaceTarget = options.replaceTarget, .sha256 = options.reportDetails})
      .ReplyHeaders();
  AddKeys(draft, options);
  return Submit(m_hub, requestId, draft);
}

static void ReadDownload(HubCore& hub, CHttpRequest& request, bool failed) {
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFDownloadingFile");
  hub.OnHttpRequestFinished(request, failed);
  DownloadFileResult result{.resultCode = CodeOfTransfer(request, failed),
                            .localPath = request.GetDownloadFilePath(),
                            .transferText = request.GetDownloadSha256()};
  request.GetResponseHeader("Quro-File-SHA256", result.fileSha256);
  const auto tellDetails = [&] {
    if (!request.GetResponseOptions().sha256) return;
    hub.sinks.Notify(&Sink::OnDownloadFileResult, request.GetRequestID(), result);
  };
  const bool isRefused = !failed && request.GetHttpStatus() != 200;
  if (isRefused) tellDetails();
  Tell(hub, request, result.resultCode);
  if (!isRefused) tellDetails();
}

bool ClientServices::DownloadByUrl(const Text& url, const Text& path, Text& requestId,
                                   const DownloadOptions_s& options) {
  Draft draft = GetWebFile(m_hub.context, url, kDownloadByUrl);
  draft
      .ToFile(path, 0,
              {.keepPartialFile = options.keepPartialFile, .reserved = options.collectHeaders})
      .ReplyHeaders();
  AddKeys(draft, options);
  CHttpRequest& request = draft.Request();
  if (options.progress) request.SetProgressSink(options.progress, options.progressFlag);
  if (options.transferOption >= 0) request.SetTransferSessionOption(options.transferOption);
  return Submit(m_hub, requestId, draft);
}

static void ReadDownloadByUrl(HubCore& hub, CHttpRequest& request, bool failed) {
  constexpr int32_t kSessionRefused = 490;
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFDownloadByUrl");
  const bool mayComeAgain = !failed && request.GetHeaderFlags() != 0;
  if (mayComeAgain && request.GetHttpStatus() == kSessionRefused &&
      hub.session.OnRequestDone(request)) {
    return;
  }
  std::vector<Text> lines;
  if (request.GetResponseOptions().reserved) lines = request.GetResponseHeaderLines();
  hub.sinks.Notify(&Sink::OnDownloadByUrlDone, request.GetRequestID(),
                   request.GetDownloadFilePath(), CodeOfTransfer(request, failed), lines);
}

bool ClientServices::AdvDownloadingFile(const Text& url, const Text& path,
                                        IQPAdvDownloadingProgress* progress, Text& requestId) {
  Draft draft = Get(m_hub.context, url, "", kWatchedDownload);
  draft.ToFile(path, 0, {}).Policy().Common({.identity = false});
  draft.Request().SetProgressSink(progress);
  return Submit(m_hub, requestId, draft);
}

static void ReadWatchedDownload(HubCore& hub, CHttpRequest& request, bool failed) {
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFAdvDownloadingFile");
  hub.OnHttpRequestFinished(request, failed);
  Tell(hub, request, CodeOfTransfer(request, failed));
}

void ClientServices::AddDownloads() {
  m_hub.completions.Add(kDownload, std::bind_front(ReadDownload, std::ref(m_hub)));
  m_hub.completions.Add(kDownloadByUrl, std::bind_front(ReadDownloadByUrl, std::ref(m_hub)));
  m_hub.completions.Add(kWatchedDownload, std::bind_front(ReadWatchedDownload, std::ref(m_hub)));
}
