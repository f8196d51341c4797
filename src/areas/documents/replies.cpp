// How replies are read and told. What a sink's operation takes decides it: a record comes from
// JSON, a std::string is the body, and for nothing only the code counts.
#include <algorithm>
#include <concepts>

#include "areas/documents/read_records.h"
#include "areas/documents/service.h"
#include "platform/json.h"
#include "platform/log.h"

namespace {

using Sink = IQuroCloudDocumentServiceSink;
using Text = Welm::CStringT;
using Secret = Welm::CSensitiveStringT;

enum Code : int32_t { kGood = 0, kUnreadable = -1, kRefused = 5000, kTransferFailed = 5003 };

int32_t CodeOf(const Reply& reply) {
  if (reply.HasFailed() || reply.Status() <= 0) return kTransferFailed;
  return reply.Status() == 200 ? kGood : kRefused;
}

template <class Operation>
struct PayloadOf {
  using Type = void;
};
template <class Payload>
struct PayloadOf<void (Sink::*)(const Text&, int32_t, Payload)> {
  using Type = std::remove_cvref_t<Payload>;
};

/// Records without a reader come as they are: no reply fills them.
template <auto... read, class Payload>
int32_t Read(Reply& reply, Payload& payload) {
  if constexpr (std::same_as<Payload, std::string>) {
    payload = reply.Body();
  } else if constexpr (!std::same_as<Payload, CollaboratorResult>) {
    const Json::Value* const json = reply.Json();
    if (!json) return kUnreadable;
    if constexpr (sizeof...(read) > 0) {
      (read(*json, payload), ...);
    } else {
      ReadJson(*json, payload);
    }
  }
  return kGood;
}

// Replies that are no record.

void ReadNewDocument(const Json::Value& json, Text& docId) {
  Welm::Take(Welm::Member(json, "result"), {{"docId", docId}});
}
void ReadContacts(const Json::Value& json, std::vector<DocContact>& contacts) {
  Welm::Take(json, {{"result", contacts}});
}
void ReadStatus(const Json::Value& json, bool& status) {
  Welm::Take(json, {{"status", status}});
}
void ReadOwnerCode(const Json::Value& json, Secret& code) {
  Welm::Take(Welm::Member(json, "result"), {{"code", code}});
}

}  // namespace

void CQuroCloudDocumentService::RecordReplyInfo(const CHttpRequest& request) {
  m_lastHttpStatus = std::max(request.GetHttpStatus(), 0);
  m_lastTrackingId.clear();
  request.GetResponseHeader("x-qm-trackingid", m_lastTrackingId);
}

template <auto operation, auto... read>
void CQuroCloudDocumentService::Done(CHttpRequest& request, bool failed) {
  using Payload = typename PayloadOf<decltype(operation)>::Type;
  if (!IsReady()) return;
  RecordReplyInfo(request);
  m_core.OnHttpRequestFinished(request, failed);
  Reply reply(request, failed);
  int32_t code = CodeOf(reply);
  if constexpr (std::is_void_v<Payload>) {
    m_sinks.Notify(operation, request.GetRequestID(), code);
  } else {
    Payload payload{};
    if (code == kGood) code = Read<read...>(reply, payload);
    m_sinks.Notify(operation, request.GetRequestID(), code, payload);
  }
}

/// The log tells how the sharing of a whiteboard has ended.
template <auto operation, auto... read>
void CQuroCloudDocumentService::SharingDone(CHttpRequest& request, bool failed) {
  constexpr int32_t kShareNewWhiteboard = 614;
  if (!IsReady()) return;
  RecordReplyInfo(request);
  const bool isNew = request.m_type == kShareNewWhiteboard;
  Welm::Log(Welm::LogLevel::Info,
            isNew ? "RequestDoneFor_ShareNewWhiteboard" : "RequestDoneFor_ShareExistedWhiteboard",
            ", ret_code = ", m_lastHttpStatus, ", overtime = ", int(failed),
            ", trace_id.GetCData() = ", m_lastTrackingId);
  Done<operation, read...>(request, failed);
}

/// An error's page is handed over, too.
template <auto operation>
void CQuroCloudDocumentService::BodyDone(CHttpRequest& request, bool failed) {
  if (!IsReady()) return;
  RecordReplyInfo(request);
  m_core.OnHttpRequestFinished(request, failed);
  const Reply reply(request, failed);
  m_sinks.Notify(operation, request.GetRequestID(), CodeOf(reply), std::string(reply.Body()));
}

void CQuroCloudDocumentService::RequestDoneFor_PingDCS(CHttpRequest& request, bool failed) {
  constexpr int32_t kNoAgent = 5004;
  if (!IsReady()) return;
  RecordReplyInfo(request);
  const int32_t code = CodeOf(Reply(request, failed));
  m_sinks.Notify(&Sink::OnPingDCS, request.GetRequestID(), code == kRefused ? kNoAgent : code);
}

/// From now on the agents may know who asks, unless somebody else has named their server.
void CQuroCloudDocumentService::RequestDoneFor_GetDCSZList(CHttpRequest& request, bool failed) {
  Reply reply(request, failed);
  DcsZoneList zones;
  if (m_core.context.Trusts(request) && CodeOf(reply) == kGood) Read(reply, zones);
  for (const Text& agent : zones.agentEndpoints) m_core.context.Announce(agent);
  Done<&Sink::OnGetDCSZList>(request, failed);
}

void CQuroCloudDocumentService::RequestDoneFor_ShareWBInChat(CHttpRequest& request, bool failed) {
  if (!IsReady()) return;
  RecordReplyInfo(request);
  m_core.OnHttpRequestFinished(request, failed);
  Reply reply(request, failed);
  bool status = false;
  if (CodeOf(reply) == kGood && reply.Json()) ReadStatus(*reply.Json(), status);
  m_sinks.Notify(&Sink::OnShareWBInChat, request.GetRequestID(), status ? kGood : kRefused);
}

void CQuroCloudDocumentService::AddCompletions() {
  using Service = CQuroCloudDocumentService;
  m_core.completions.Add(
      *this, {
                 {601, &Service::Done<&Sink::OnSearchMyDocument>},
                 {603, &Service::RequestDoneFor_PingDCS},
                 {604, &Service::BodyDone<&Sink::OnDownloadDocumentPackageData>},
                 {605, &Service::RequestDoneFor_GetDCSZList},
                 {606, &Service::Done<&Sink::OnRequestSSR>},
                 {607, &Service::Done<&Sink::OnGetDocumentShareInfo>},
                 {608, &Service::Done<&Sink::OnAddCollaborator>},
                 {609, &Service::Done<&Sink::OnUpdateCollaborator>},
                 {610, &Service::Done<&Sink::OnDeleteCollaborator>},
                 {611, &Service::Done<&Sink::OnUpdateDocumentShareLink>},
                 {612, &Service::Done<&Sink::OnDownloadImageData>},
                 {613, &Service::SharingDone<&Sink::OnShareExistedWhiteboard>},
                 {614, &Service::SharingDone<&Sink::OnShareNewWhiteboard, ReadNewDocument>},
                 {615, &Service::Done<&Sink::OnGetContacts, ReadContacts>},
                 {616, &Service::Done<&Sink::OnRevokeClientQHPair, ReadStatus>},
                 {618, &Service::Done<&Sink::OnDeleteWhiteboards>},
                 {622, &Service::BodyDone<&Sink::OnGetDocumentDcsUserRostersData>},
                 {624, &Service::Done<&Sink::OnChangeOwner>},
                 {625, &Service::Done<&Sink::OnSearchTemplates>},
                 {629, &Service::Done<&Sink::OnGetOwnerCode, ReadOwnerCode>},
                 {631, &Service::RequestDoneFor_RequestWBToken},
                 {632, &Service::RequestDoneFor_RequestConfWBToken},
                 {637, &Service::RequestDoneFor_ShareWBInChat},
             });
}
