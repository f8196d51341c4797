// How replies are read and told. What a sink's operation takes decides it: a record comes from
// JSON, a std::string is the body, and for nothing only the code counts.
#include <algorithm>
#include <concepts>

#include "areas/documents/service.h"
#include "platform/json.h"
#include "platform/log.h"
#include "result_codes.h"

using Welm::Member;
using Welm::Take;

// Records.

namespace {

template <class Result>
void ReadPaging(const Json::Value& json, Result& r) {
  Take(json, {{"pageNumber", r.pageNumber},
              {"pageSize", r.pageSize},
              {"startIndex", r.startIndex},
              {"limit", r.limit},
              {"recordsTotal", r.recordsTotal}});
}

/// Two points, each as x and y.
void ReadBounds(const Json::Value& json, const char* name, float (&bounds)[4]) {
  const Json::Value& points = Welm::ListOf(Member(json, name));
  if (points.size() != 2) return;
  for (Json::ArrayIndex i = 0; i < 2; ++i) {
    const Json::Value& point = points[i];
    const bool isPoint =
        point.isArray() && point.size() == 2 && point[0].isNumeric() && point[1].isNumeric();
    if (!isPoint) continue;
    bounds[2 * i] = point[0].asFloat();
    bounds[2 * i + 1] = point[1].asFloat();
  }
}

template <class Result>
void ReadShareLink(const Json::Value& json, Result& r) {
  Take(json, {{"shareLink", r.shareLink}});
  Take(Member(json, "shareLinkSetting"),
       {{"shareScope", r.shareScope}, {"shareRole", r.shareRole}});
}

}  // namespace

void ReadJson(const Json::Value& json, DocCollaborator& r) {
  Take(json, {{"userId", r.userId},
              {"userName", r.userName},
              {"email", r.email},
              {"avatar", r.avatar},
              {"role", r.role},
              {"type", r.type}});
}

void ReadJson(const Json::Value& json, DocInfo& r) {
  Take(json, {{"docId", r.docId},
              {"docName", r.docName},
              {"docType", r.docType},
              {"previewFileDownloadUrl", r.previewFileDownloadUrl},
              {"collaborators", r.collaborators},
              {"readOnly", r.readOnly},
              {"userRole", r.userRole},
              {"createTime", r.createTime},
              {"updateTime", r.updateTime}});
  Take(Member(json, "userPermissionOptions"), {{"whiteboardOption", r.whiteboardOption},
                                               {"collaboratorOption", r.collaboratorOption},
                                               {"shareLinkOption", r.shareLinkOption}});
}

void ReadJson(const Json::Value& json, TemplateInfo& r) {
  Take(json, {{"docType", r.docType},
              {"templateId", r.templateId},
              {"templateName", r.templateName},
              {"previewFileDownloadUrl", r.previewFileDownloadUrl},
              {"svgFileDownloadUrl", r.svgFileDownloadUrl},
              {"templateDescription", r.templateDescription},
              {"globalTemplate", r.globalTemplate},
              {"templateTags", r.templateTags}});
}

void ReadJson(const Json::Value& json, DocOwnerInfo& r) {
  Take(json, {{"id", r.id},
              {"userName", r.userName},
              {"accountName", r.accountName},
              {"email", r.email},
              {"avatar", r.avatar},
              {"role", r.role},
              {"collaboratorType", r.collaboratorType}});
}

void ReadJson(const Json::Value& json, ShareCollaborator& r) {
  Take(json, {{"id", r.id},
              {"name", r.name},
              {"email", r.email},
              {"avatar", r.avatar},
              {"role", r.role},
              {"collaboratorType", r.collaboratorType},
              {"memberCount", r.memberCount},
              {"channelType", r.channelType}});
}

void ReadJson(const Json::Value& json, DocContact& r) {
  Take(json, {{"id", r.id},
              {"displayName", r.displayName},
              {"email", r.email},
              {"role", r.role},
              {"type", r.type},
              {"memberCount", r.memberCount},
              {"channelType", r.channelType}});
}

void ReadJson(const Json::Value& json, ChangeOwnerResult& r) {
  Take(json, {{"status", r.status}, {"errorCode", r.errorCode}, {"message", r.message}});
  // Servers write times as numbers or as texts.
  r.createTime = Welm::TextOf(Member(json, "createTime"));
  r.updateTime = Welm::TextOf(Member(json, "updateTime"));
  Take(Member(json, "result"), {{"nonCloud", r.nonCloud},
                                {"docType", r.docType},
                                {"docId", r.docId},
                                {"docName", r.docName},
                                {"collaborators", r.collaborators},
                                {"owner", r.owner}});
}

void ReadJson(const Json::Value& json, DocSearchResult& r) {
  ReadPaging(json, r);
  Take(json, {{"data", r.docs}});
}

void ReadJson(const Json::Value& json, TemplateSearchResult& r) {
  ReadPaging(json, r);
  Take(json, {{"data", r.templates}});
}

void ReadJson(const Json::Value& json, SsrItem& r) {
  std::string format;
  Take(json, {{"format", format}, {"image", r.image}});
  r.nonSvgFormat = format != "svg";
  ReadBounds(json, "bounds", r.bounds);
  ReadBounds(json, "originalBounds", r.originalBounds);
}

void ReadJson(const Json::Value& json, SsrResult& r) {
  Take(json, {{"docId", r.docId}, {"pageId", r.pageId}, {"data", r.items}});
}

void ReadJson(const Json::Value& json, DcsZoneList& r) {
  Take(json, {{"agent_endpoints", r.agentEndpoints}, {"auth", r.auth}});
  std::erase(r.agentEndpoints, "");
}

void ReadJson(const Json::Value& json, DocShareInfo& r) {
  Take(json, {{"owner", r.owner}, {"collaborators", r.collaborators}});
  ReadShareLink(json, r);
}

void ReadJson(const Json::Value& json, ShareLinkResult& r) {
  Take(json, {{"docId", r.docId}});
  ReadShareLink(json, r);
}

// Replies.

namespace {

using Sink = IQuroCloudDocumentServiceSink;
using Text = Welm::CStringT;
using Secret = Welm::CSensitiveStringT;

enum Code : int32_t { kGood = 0, kUnreadable = -1, kRefused = 5000 };

int32_t CodeOf(const Reply& reply) {
  if (reply.HasFailed() || reply.Status() <= 0) return ResultCode::kNoReply;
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
  Take(Member(json, "result"), {{"docId", docId}});
}
void ReadContacts(const Json::Value& json, std::vector<DocContact>& contacts) {
  Take(json, {{"result", contacts}});
}
void ReadStatus(const Json::Value& json, bool& status) {
  Take(json, {{"status", status}});
}
void ReadOwnerCode(const Json::Value& json, Secret& code) {
  Take(Member(json, "result"), {{"code", code}});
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
                 {kUserToken, &Service::TakeToken},
                 {kMeetingToken, &Service::TakeToken},
                 {637, &Service::RequestDoneFor_ShareWBInChat},
             });
}
