#include "calls/clips.h"

#include "areas/calls/calls.h"
#include "areas/calls/json_reply.h"
#include "platform/json.h"
#include "requests/business_call.h"
#include "requests/draft.h"

using namespace NV_webservice::httprequest;

namespace {

/// Redirects lead to a file server, which gets the logins, too.
Draft ToClips(CNVWebServiceContext& context, HttpMethod method, const ClipCall& r,
              std::string_view path) {
  Draft draft(context, method, r.m_baseUrl, path, kEmitterRequest);
  draft.Header("Quro-File-Origin", "redirect=support_auth")
      .Policy({.unrestrictedAuth = 1})
      .GiveUpAfter(r.m_timeoutSeconds)
      .NoCommonHeaders();
  return draft;
}

void ReadReply(const Json::Value& json, ClipReply& r) {
  Welm::Take(json, {{"status", r.m_status},
                    {"code", r.m_code},
                    {"errorCode", r.m_errorCode},
                    {"message", r.m_message}});
}

struct StartClip final : BusinessCall<qQuroClipsStartRequestEntity> {
  using BusinessCall::BusinessCall;

  RequestPtr ConstructRequest(bool& commonHeaders) override {
    commonHeaders = true;
    Json::Value clip;
    if (!m_record.m_clipTitle.empty()) clip["clipTitle"] = std::string(m_record.m_clipTitle);
    clip["recordStartTime"] = Json::Int64(m_record.m_recordStartTime);
    clip["width"] = m_record.m_width;
    clip["height"] = m_record.m_height;
    clip["extension"] = std::string(m_record.m_extension);
    return ToClips(m_context, kPost, m_record, "v1/client/clips/start").Json(clip).Finish();
  }
  EmitterResult OnRequestSucceeded(CHttpRequest& request) override {
    Reply reply(request, false);
    if (const Json::Value* const json = ReadJsonObject(reply, m_record)) {
      ReadReply(*json, m_record);
      Welm::Take(*json, {{"id", m_record.m_clipId}});
      m_record.m_success = 1;
    }
    return EmitterResult::Done;
  }
};

struct UploadSegment final : BusinessCall<qQuroClipsUploadRequestEntity> {
  using BusinessCall::BusinessCall;

  RequestPtr ConstructRequest(bool& commonHeaders) override {
    commonHeaders = true;
    if (m_record.m_segments.empty()) return nullptr;
    const ClipSegment& segment = m_record.m_segments.front();
    Json::Value times;
    times["duration"] = segment.seconds;
    return ToClips(m_context, kPut, m_record, "v1/client/clips/segment")
        .Query("seq", segment.sequence)
        .Query("id", AsGiven(m_record.m_clipId))
        .Param("tsinfo", Welm::CStringT(Welm::WriteJson(times)))
        .With(&CNVWebServiceContext::AddClientID2Header)
        .FormBytes("ts", m_record.m_partFileName, "video/mp2t", segment.data)
        .EndsWithOwner()
        .Finish();
  }
  EmitterResult OnRequestSucceeded(CHttpRequest& request) override {
    Reply reply(request, false);
    if (reply.Body().empty()) return EmitterResult::Done;
    if (const Json::Value* const json = ReadJsonObject(reply, m_record)) ReadReply(*json, m_record);
    return EmitterResult::Done;
  }
};

struct FinishClip final : BusinessCall<qQuroClipsRequestEntity> {
  using BusinessCall::BusinessCall;

  RequestPtr ConstructRequest(bool& commonHeaders) override {
    commonHeaders = true;
    const bool isCancel = m_record.m_entityType == qQuroClipsRequestEntity::kCancel;
    return ToClips(m_context, kPost, m_record,
                   isCancel ? "v1/client/clips/cancel" : "v1/client/clips/end")
        .Query("id", AsGiven(m_record.m_clipId))
        .Finish();
  }
};

}  // namespace

void ServeClips(HubCore& core) {
  Serve<StartClip>(core, 50018);
  Serve<UploadSegment>(core, 50019);
  Serve<FinishClip>(core, qQuroClipsRequestEntity::kEnd);
  Serve<FinishClip>(core, qQuroClipsRequestEntity::kCancel);
}
