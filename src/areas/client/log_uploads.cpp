#include "areas/client/log_uploads.h"

#include <response.pb.h>

#include <algorithm>

#include "client/command_logs.h"
#include "platform/stores.h"
#include "requests/classic_call.h"
#include "requests/log_files.h"

using Request = Completions::CHttpRequest;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

enum Type : int32_t {
  kClientLogs = 22,
  kCommandLogs = 25,
  kFeedback = 27,
  kLogRecord = 29,
  kChannelReport = 78,
};

}  // namespace

bool IsSendingClientLogs(HubCore& hub) {
  bool isSending = false;
  hub.client->VisitRunningRequests(
      [&](const Request& request) { return isSending = request.m_type == kClientLogs; });
  return isSending;
}

// Client logs

RequestPtr ClientLogs::MakeUpload(const Text& logType, const std::vector<Text>& carried,
                                  const Text& body) {
  Draft draft = ToLogFiles(m_hub.context, logType, kClientLogs);
  if (logType == "crashdump") AddCrashMail(draft, body);
  const auto paths = std::make_shared<const std::vector<Text>>(carried);
  draft.Request().SetUserData(paths);
  std::erase_if(m_carried, [](const auto& each) { return each.expired(); });
  m_carried.push_back(paths);
  return draft.Finish();
}

bool ClientLogs::IsOnItsWay(const Text& path) const {
  return std::ranges::any_of(m_carried, [&](const auto& each) {
    const auto paths = each.lock();
    return paths && std::ranges::find(*paths, path) != paths->end();
  });
}

bool ClientLogs::SendClientLogs(const Text& logType, const std::vector<Text>& paths,
                                Text& requestId, const Text& body) {
  RequestPtr request = MakeUpload(logType, paths, body);
  if (!request || !m_hub.client) return false;
  for (const Text& path : paths) request->AddUploadFile(path);
  if (!IsSendingClientLogs(m_hub)) return Submit(m_hub, requestId, std::move(request));
  requestId = request->GetRequestID();
  m_hub.client->AddPendingRequest(std::move(request), qNet::kForItsTurn);
  return true;
}

static void ReadClientLogs(HubCore& hub, Request& request, bool failed) {
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFSendClientLogs");
  hub.OnHttpRequestFinished(request, failed);
  hub.sinks.Notify(&Sink::OnSendClientLogsDone, request.GetRequestID(),
                   CodeOfTransfer(request, failed));
}

// Feedback and reports

bool ClientLogs::SendFeedback(const Text& content, Text& requestId, int32_t wait,
                              const std::map<Text, Text>& fields) {
  Draft draft =
      Post(m_hub.context, m_hub.context.GetWebServerURL(kFeedback), "feedback", kFeedback);
  draft.Version().Param("content", content);
  for (const auto& [name, value] : fields) draft.Param(name.c_str(), value);
  RequestPtr request = draft.Finish();
  if (!wait) return Submit(m_hub, requestId, std::move(request));
  if (!request || !m_hub.client) return false;
  requestId = request->GetRequestID();
  if (!m_hub.client->PerformRequestSync(*request)) return false;
  Reply reply(*request, false);
  const auto* const message = reply.GoodMessage();
  return message && message->result() == 0;
}

static void ReadFeedback(HubCore& hub, Request& request, bool failed) {
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFSendFeedback");
  hub.OnHttpRequestFinished(request, failed);
  Reply reply(request, failed);
  const auto code = ReadMessage(hub, reply);
  if (code) hub.sinks.Notify(&Sink::OnSendFeedbackDone, request.GetRequestID(), *code);
}

bool ClientLogs::SendReportInChannel(const ChannelReportParams_s& params, Text& requestId) {
  Draft draft = Post(m_hub.context, m_hub.context.GetLogFilesUrl(), kLogFilesPath, kChannelReport);
  draft.Needs(params.type)
      .Query("type", params.type)
      .Param("tosInfo", params.tosInfo)
      .Param("onquroInfo", params.onquroInfo);
  for (const Text& path : params.attachments) {
    if (!path.empty()) {
      draft.Request().AddFormFile("attachment", path, "application/octet-stream");
    }
  }
  return Submit(m_hub, requestId, draft.NeverGiveUp());
}

static void ReadChannelReport(HubCore& hub, Request& request, bool failed) {
  hub.OnHttpRequestFinished(request, failed);
  hub.sinks.Notify(&Sink::OnSendReportInChannelDone, request.GetRequestID(),
                   CodeOfTransfer(request, failed),
                   Text(request.GetResponseData(), request.GetResponseDataSize()));
}

// Records that others send

void ClientLogs::TakePendingLogRecords(std::vector<PendingLogRecord>& records) {
  records.clear();
  for (const EventLog::Record& record : m_hub.events.TakeAll()) {
    records.push_back({record.type, record.time, record.text});
  }
}

static void ReadLogRecord(HubCore& hub, Request& request, bool failed) {
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFAddOneLog");
  Reply reply(request, failed);
  const auto* const message = failed ? nullptr : reply.Message();
  if (message && message->result()) hub.session.ResendForResultCode(request, message->result());
}

static void ReadCommandLogs(HubCore&, Request& request, bool failed) {
  auto* const store = Welm::GetQuroAppPropDataApi<IUICommandLogData>();
  if (failed || !store) return;
  Reply reply(request, failed);
  if (reply.Status() != 200) return store->SetUploadState(false);
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFAddBatchUICommandLog");
  const auto* const message = reply.GoodMessage();
  store->SetUploadState(message && message->result() == 0);
}

ClientLogs::ClientLogs(HubCore& hub) : m_hub(hub) {
  hub.completions.Add(kClientLogs, std::bind_front(ReadClientLogs, std::ref(hub)));
  hub.completions.Add(kFeedback, std::bind_front(ReadFeedback, std::ref(hub)));
  hub.completions.Add(kChannelReport, std::bind_front(ReadChannelReport, std::ref(hub)));
  hub.completions.Add(kLogRecord, std::bind_front(ReadLogRecord, std::ref(hub)));
  hub.completions.Add(kCommandLogs, std::bind_front(ReadCommandLogs, std::ref(hub)));
}
