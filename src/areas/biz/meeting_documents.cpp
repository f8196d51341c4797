#include "biz/meeting_documents.h"

#include "areas/biz/biz_row.h"
#include "platform/json.h"

using Welm::Take;
using namespace NV_webservice::httprequest;

namespace {

Json::Value Write(const DocsShareContext& r) {
  Json::Value json;
  json["boTk"] = r.m_boTk.Reveal();
  json["confId"] = r.m_confId;
  json["confToken"] = r.m_confToken.Reveal();
  json["dn"] = r.m_dn;
  json["email"] = r.m_email;
  json["meetingNum"] = r.m_meetingNum;
  json["sharingrole"]["role"] = r.m_sharingRole;
  json["topmmr"] = r.m_topmmr;
  json["topzone"] = r.m_topzone;
  json["wbConfToken"] = r.m_wbConfToken.Reveal();
  json["pingServer"] = r.m_pingServer;
  json["is100Bo"] = r.m_is100Bo;
  json["isbo"] = r.m_isbo;
  json["allowPersistentAccessAfterShare"] = r.m_allowPersistentAccessAfterShare;
  json["user"] = Json::Int64(r.m_user);
  return json;
}

Draft& WithToken(Draft& draft, const Welm::CSensitiveStringT& token) {
  return token.IsEmpty() ? draft : draft.Bearer(token.Reveal());
}

/// False when there is nothing more to read. The host sees error pages, too.
template <class Record>
bool ReadEnd(Record& r, const Reply& reply) {
  enum : int32_t { kGood = 0, kNoTransfer = 4, kBadStatus = 5 };
  r.m_replyFailureReason = r.m_success ? kGood : reply.HasFailed() ? kNoTransfer : kBadStatus;
  r.m_replyHttpStatus = reply.Status();
  TakeTrackingId(r, reply);
  if (!reply.Body().empty()) r.m_responseBody = reply.Body();
  return r.m_success && !reply.Body().empty();
}

/// `wanted` is the text for which the host has asked. Without it the reply says why.
template <class Record, class Text>
void ReadWanted(Record& r, Reply& reply, const char* name, Text& wanted) {
  if (!ReadEnd(r, reply)) return;
  const Json::Value* const json = reply.Json();
  if (!json) return SetUnreadable(r);
  Take(*json, {{name, wanted}});
  if (wanted.empty()) Take(*json, {{"reason", r.m_reason}, {"message", r.m_message}});
}

RequestPtr AskJoinShare(HubCore& core, const qInMeetingDocsJoinShareRequestEntity& r) {
  Draft draft = ToOwnDomain(core, kPost, r.m_domain, "api/file/files");
  draft.Segment(Escaped(r.m_fileId)).Path("conference").Json(Write(r));
  return WithToken(draft, r.m_docsToken).Finish();
}
void ReadJoinShare(qInMeetingDocsJoinShareRequestEntity& r, Reply& reply) {
  ReadWanted(r, reply, "fileLink", r.m_fileLink);
}

RequestPtr AskNewShare(HubCore& core, const qInMeetingDocsNewShareRequestEntity& r) {
  Json::Value file;
  file["title"] = r.m_title;
  file["hostId"] = r.m_hostId;
  file["enableFileInMeetingShare"] = Write(r);
  Draft draft = ToOwnDomain(core, kPost, r.m_domain, "api/file/files/conference");
  return WithToken(draft.Json(file), r.m_docsToken).Finish();
}
void ReadNewShare(qInMeetingDocsNewShareRequestEntity& r, Reply& reply) {
  ReadWanted(r, reply, "fileLink", r.m_fileLink);
}

RequestPtr AskConferenceToken(HubCore& core, const qInMeetingDocsTokenRequestEntity& r) {
  return ToOwnDomain(core, kGet, r.m_domain, "api/file/tokens/conference")
      .HeaderIfSet("qmk", r.m_qmk)
      .Finish();
}
void ReadConferenceToken(qInMeetingDocsTokenRequestEntity& r, Reply& reply) {
  ReadWanted(r, reply, "token", r.m_token);
  if (const Json::Value* const json = r.m_success ? reply.Json() : nullptr) {
    Take(*json, {{"expireTime", r.m_expireTime}});
  }
}

RequestPtr AskDocsToken(HubCore& core, const qGetDocsTokenRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, "nws/common/2.0/nak_qf")
      .Query("pms", Escaped(r.m_pms))
      .Version()
      .Finish();
}
void ReadDocsToken(qGetDocsTokenRequestEntity& r, const Json::Value& reply) {
  Take(reply, {{"status", r.m_status},
               {"errorCode", r.m_errorCode},
               {"errorMessage", r.m_errorMessage},
               {"result", r.m_result}});
}

/// The caller may have the address from anywhere, so the user's key goes to known servers only.
RequestPtr AskShareWhiteboard(HubCore& core, const qShareWhiteboardInChatRequestEntity& r) {
  Json::Value person;
  person["id"] = r.m_id;
  person["type"] = r.m_type;
  person["previewFileId"] = r.m_previewFileId;
  person["role"] = r.m_role;
  Draft draft = ToAnyDomain(core, kPost, r.m_domain, "api/v1/documents");
  draft.Segment(Escaped(r.m_documentId)).Path("chat/collaborators").Json(person);
  return draft.HeaderIfSet("qak", core.context.ForServer(r.m_domain, r.m_qak)).Finish();
}

constexpr BizRow kRows[] = {
    Row<AskJoinShare, ReadJoinShare>(BizOperation::InMeetingDocsJoinShare, kReadsFailures),
    Row<AskNewShare, ReadNewShare>(BizOperation::InMeetingDocsNewShare, kReadsFailures),
    Row<AskConferenceToken, ReadConferenceToken>(BizOperation::InMeetingDocsToken, kReadsFailures),
    Row<AskDocsToken, ReadDocsToken>(BizOperation::GetDocsToken),
    Row<AskShareWhiteboard>(BizOperation::ShareWhiteboardInChat),
};

}  // namespace

const std::span<const BizRow> g_documentCalls = kRows;
