#include "catalogue/chat.h"

#include <response.pb.h>

#include "areas/catalogue/catalogue.h"
#include "platform/json.h"
#include "platform/numbers.h"
#include "records/catalogue_proto.h"
#include "requests/draft.h"
#include "requests/profile_requests.h"
#include "requests/typed_row.h"
#include "serialize/record.h"
#include "web_service_host_app.h"

void ReadJson(const Json::Value& json, ChatAttendeeItem& r) {
  Welm::Take(json, {{"jid", r.m_jid}, {"displayName", r.m_displayName}, {"avatar", r.m_avatar}});
}

void ReadJson(const Json::Value& json, ChatThreadItem& r) {
  std::string time;
  Welm::Take(json, {{"meeting_id", r.m_meetingId},
                    {"mynote_id", r.m_noteId},
                    {"session_id", r.m_sessionId},
                    {"thread_id", r.m_threadId},
                    {"thread_owner", r.m_threadOwner},
                    {"thread_t", time},
                    {"session_type", r.m_sessionType},
                    {"session_name", r.m_sessionName}});
  Welm::StringToInt64(time, r.m_threadTime);
}

void ReadJson(const Json::Value& json, SignalAppItem& r) {
  Json::Value accessedBy;
  Welm::Take(json, {{"appName", r.m_name},
                    {"appId", r.m_id},
                    {"icon", r.m_icon},
                    {"link", r.m_link},
                    {"accessedBy", accessedBy},
                    {"sdkKey", r.m_sdkKey},
                    {"scopes", r.m_scopes},
                    {"hideWhenNoUser", r.m_isHiddenWithoutUser}});
  if (!accessedBy.isArray()) return;
  for (const Json::Value& user : accessedBy) {
    if (user.isObject() && user["id"].isString()) r.m_accessedBy.push_back(user["id"].asString());
  }
}

namespace {

using com::norvane::webapp::proto::Response;

Json::Value ListOf(const auto& texts) {
  Json::Value list;
  for (const auto& text : texts) list.append(text);
  return list;
}

RequestPtr CreateLinkPreviewRequest(HubCore& core, LinkPreviewRequest& r) {
  INVWebServiceHostApp* const app = core.context.m_pAppInstance;
  Json::Value body;
  body["from"] = r.m_sender;
  body["to"] = ListOf(r.m_recipients);
  body["sessionId"] = r.m_sessionId;
  body["messageGuid"] = r.m_messageGuid;
  body["links"] = ListOf(r.m_links);
  return Post(core.context, app ? core.context.Announce(app->GetStoredServerSelectorText()) : "",
              "link/preview")
      .Needs(r.m_sessionId)
      .Needs(r.m_messageGuid)
      .Needs(r.m_sender)
      .RefuseIf(r.m_recipients.empty() || r.m_links.empty())
      .Header("x-qm-unfurl-version", "2.0")
      .Json(body)
      .Finish();
}

// Documents that the caller reads himself. When the session has expired they say so.

template <class Request>
void ReadDocument(Request& r, Reply& reply) {
  constexpr int32_t kSessionExpired = 490, kEmpty = -1;
  if (reply.Status() == kSessionExpired) r.m_result = kSessionExpired;
  if (r.m_result == 0 && reply.Body().empty()) r.m_result = kEmpty;
  if (r.m_result == 0) r.m_reply = reply.Body();
}

RequestPtr CreateChannelPreviewRequest(CNVWebServiceContext& context,
                                       GetWhiteboardpreviewInfoRequest& r) {
  Json::Value body;
  body["sessionId"] = r.m_hasSession ? r.m_sessionId : "";
  body["shareLinks"] = ListOf(r.m_shareLinks);
  return Post(context, r.m_baseUrl, "api/v1/channel/preview")
      .TypedId(r.m_typedRequestId)
      .Json(body)
      .TrackingHeader()
      .Finish();
}

Draft ForMeeting(CNVWebServiceContext& context, std::string_view path,
                 const Welm::CStringT& meetingId) {
  Draft draft = Get(context, context.GetWebServerURL(), path);
  draft.Needs(meetingId).Query("meetingId", Escaped(meetingId)).TrackingHeader();
  return draft;
}

RequestPtr CreateCardHistoryRequest(CNVWebServiceContext& context, MCC_SyncMessageRequest& r) {
  Draft draft = ForMeeting(context, "meetingCard/chatHistory", r.m_meetingId);
  draft.RefuseIf(r.m_pageSize <= 0).Query("pageSize", r.m_pageSize);
  if (!r.m_lastValue.empty()) draft.Query("lastValue", AsGiven(r.m_lastValue));
  return draft.Finish();
}

RequestPtr CreateCardParticipantsRequest(CNVWebServiceContext& context,
                                         MCC_SyncParticipantRequest& r) {
  return ForMeeting(context, "meetingCard/participantList", r.m_meetingId).Finish();
}

RequestPtr CreateChannelParticipantsRequest(CNVWebServiceContext& context,
                                            SM_SyncParticipantRequest& r) {
  return ForMeeting(context, "conf/cm/participants", r.m_meetingId)
      .Query("channelId", Escaped(r.m_channelId))
      .Query("channelType", int32_t(r.m_channelType))
      .Finish();
}

// Moderation, attendees and threads.

Draft ToChat(HubCore& core, NV_webservice::httprequest::HttpMethod method, std::string_view path) {
  return {core.context, method, core.GetAccountServerURL(), path,
          NV_webservice::httprequest::kTypedRequest};
}

RequestPtr CreateChatModerationPolicyQueryRequest(HubCore& core, ChatModerationPolicyRequest& r) {
  if (r.m_kind < ChatModerationPolicyRequest::kChat) return nullptr;
  if (r.m_kind > ChatModerationPolicyRequest::kBoth) return nullptr;
  ProfileQuestion question;
  if (r.m_kind & ChatModerationPolicyRequest::kMeeting) {
    question.optionKeys.push_back("meeting_chat_moderation");
  }
  if (r.m_kind & ChatModerationPolicyRequest::kChat) {
    question.optionKeys.push_back("im_chat_moderation");
  }
  return AskForProfile(core, question)
      .TypedId(r.m_typedRequestId)
      .Common({.meetingToken = r.m_isInMeeting})
      .Finish();
}

void ReadPolicies(ChatModerationPolicyRequest& r, const Response& reply) {
  Append(reply.cmpolicies().policies(), r.m_policies);
}

RequestPtr CreateChatModerationNotifyRequest(HubCore& core, ChatModerationNotifyRequest& r) {
  Json::Value body(Json::arrayValue);
  for (const ChatModerationNotifyRequest::Violation& violation : r.m_violations) {
    Json::Value& item = body.append({});
    item["eventId"] = violation.m_eventId;
    item["recipient"] = violation.m_recipient;
    item["policyId"] = violation.m_policyId;
    item["content"] = violation.m_content;
    item["keyword"] = violation.m_keyword;
    item["userAction"] = std::to_string(violation.m_userAction);
    item["violateTime"] = std::to_string(violation.m_violateTime);
    item["meetingId"] = violation.m_meetingId;
    item["msgTo"] = violation.m_messageTo;
    item["msgGroupType"] = violation.m_messageGroupType;
    item["msgTimestamp"] = std::to_string(violation.m_messageTime);
  }
  Draft draft = ToChat(core, NV_webservice::httprequest::kPost, "chatModerationPolicy/notify");
  if (r.m_policyType == ChatModerationNotifyRequest::kChat) draft.Query("policyType", "chat");
  if (r.m_policyType == ChatModerationNotifyRequest::kMeeting) draft.Query("policyType", "meeting");
  return draft.Json(body).Finish();
}

void ReadModerationNotice(ChatModerationNotifyRequest& r, const Json::Value& reply) {
  Welm::Take(reply, {{"errorCode", r.m_errorCode}});
}

RequestPtr CreateChatAttendeesQueryRequest(HubCore& core, ChatAttendeesQueryRequest& r) {
  return ToChat(core, NV_webservice::httprequest::kGet, "chat/attendees/query")
      .Needs(r.m_meetingId)
      .RefuseIf(r.m_meetingStartTime <= 0)
      .Query("meetingId", AsGiven(r.m_meetingId))
      .Query("meetingStartTime", r.m_meetingStartTime)
      .Finish();
}

void ReadAttendees(ChatAttendeesQueryRequest& r, const Json::Value& reply) {
  Welm::Take(reply, {{"errorCode", r.m_errorCode},
                     {"errorMessage", r.m_errorMessage},
                     {"result", r.m_attendees}});
}

RequestPtr CreateChatThreadQueryRequest(HubCore& core, ChatThreadQueryRequest& r) {
  constexpr size_t kMostAtATime = 20;
  return ToChat(core, NV_webservice::httprequest::kPost, "chat/thread/query")
      .RefuseIf(r.m_threadIds.empty() || r.m_threadIds.size() > kMostAtATime)
      .Json(ListOf(r.m_threadIds))
      .Finish();
}

void ReadThreads(ChatThreadQueryRequest& r, const Json::Value& reply) {
  Welm::Take(reply, {{"status", r.m_status},
                     {"errorCode", r.m_errorCode},
                     {"errorMessage", r.m_errorMessage},
                     {"result", r.m_threads}});
}

// The apps of a meeting. Their service knows its caller by a token of its own.

Draft ToApps(CNVWebServiceContext& context, const AppsSignalService& service,
             std::string_view path) {
  Draft draft = Post(context, service.m_baseUrl, path);
  if (!service.m_accessToken.IsEmpty()) {
    draft.HeaderLine("Authorization:" + service.m_accessToken.Reveal());
  }
  draft.HeaderLine("X-Data-Option:3").Common({.identity = false});
  return draft;
}

RequestPtr CreateAppsSignalRequest(HubCore& core, AppsSignalRequest& r) {
  Draft draft = ToApps(core.context, r.m_service, "signal/v1/apps");
  if (r.m_sdkKeys.empty()) return draft.HeaderLine("Content-Type: application/json").Finish();
  Json::Value body;
  body["sdkKeys"] = ListOf(r.m_sdkKeys);
  const std::string text = Welm::WriteJson(body);
  char* packed = nullptr;
  size_t size = 0;
  if (!core.crypto.GZIP_Compress(text.data(), text.size(), packed, size)) return nullptr;
  draft.HeaderLine("X-Content-Encoding: gzip")
      .Body({packed, size}, NV_webservice::httprequest::kJson);
  core.crypto.GZIP_FreeBuff(packed, size);
  return draft.Finish();
}

void ReadApps(AppsSignalRequest& r, const Json::Value& reply) {
  Welm::Take(reply, {{"title", r.m_title}, {"summary", r.m_summary}, {"list", r.m_apps}});
}

RequestPtr CreateAppLinkSignalRequest(CNVWebServiceContext& context, AppLinkSignalRequest& r) {
  Json::Value body;
  body["appId"] = r.m_appId;
  body["readonly"] = r.m_isReadOnly ? "true" : "false";
  return ToApps(context, r.m_service, "signal/v1/link").Json(body).Finish();
}

void ReadAppLink(AppLinkSignalRequest& r, const Json::Value& reply) {
  Welm::Take(reply, {{"link", r.m_link}, {"message", r.m_message}});
}

constexpr TypedRow kRows[] = {
    Row<CreateLinkPreviewRequest>(9, TakeTransferResult),
    Row<CreateChannelPreviewRequest>(42, FromReply<ReadDocument<GetWhiteboardpreviewInfoRequest>>),
    Row<CreateCardHistoryRequest>(46, FromReply<ReadDocument<MCC_SyncMessageRequest>>),
    Row<CreateCardParticipantsRequest>(47, FromReply<ReadDocument<MCC_SyncParticipantRequest>>),
    Row<CreateChannelParticipantsRequest>(48, FromReply<ReadDocument<SM_SyncParticipantRequest>>),
    Row<CreateChatModerationPolicyQueryRequest>(206, FromAnyMessage<ReadPolicies>),
    Row<CreateChatModerationNotifyRequest>(207, FillFromJson<ReadModerationNotice>),
    Row<CreateChatAttendeesQueryRequest>(208, FillFromJson<ReadAttendees>),
    Row<CreateChatThreadQueryRequest>(211, FillFromJson<ReadThreads>),
    Row<CreateAppsSignalRequest>(231, FillFromJson<ReadApps>),
    Row<CreateAppLinkSignalRequest>(232, FillFromJson<ReadAppLink>),
};

}  // namespace

const std::span<const TypedRow> g_chatRequests = kRows;
