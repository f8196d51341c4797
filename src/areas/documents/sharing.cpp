// Who may use a document, and whiteboards in meetings, chats and room systems.
#include <json/value.h>

#include "areas/documents/service.h"
#include "crypto/encodings.h"
#include "platform/json.h"
#include "platform/log.h"

using namespace NV_webservice::httprequest;

namespace {

constexpr char kDocuments[] = "api/v1/documents";

/// What each operation tells of a collaborator.
struct CollaboratorForm {
  const char* list;
  const char* type;
  bool hasRole;
};
constexpr CollaboratorForm kToAdd{"contacts", "type", true};
constexpr CollaboratorForm kToUpdate{"collaborators", "collaboratorType", true};
constexpr CollaboratorForm kToDelete{"collaborators", "collaboratorType", false};

Json::Value BodyOf(const std::vector<CollaboratorEntry_s>& entries, const CollaboratorForm& form) {
  Json::Value body;
  Json::Value& list = body[form.list] = Json::Value(Json::arrayValue);
  for (const CollaboratorEntry_s& entry : entries) {
    Json::Value& item = list.append({});
    item["id"] = entry.id;
    item[form.type] = entry.type;
    if (form.hasRole) item["role"] = entry.role;
  }
  return body;
}

/// The meeting that a whiteboard is shared in, and who shares it.
template <class Params>
Json::Value MeetingOf(const Draft& draft, const Params& p) {
  Json::Value body;
  body["meetingNum"] = p.meetingNum;
  body["dn"] = crypto::ToBase64Url(p.displayName);
  body["email"] = p.email;
  body["topmmr"] = p.topmmr;
  body["topzone"] = p.topzone;
  body["confId"] = p.confId;
  body["conftoken"] = draft.Reveal(p.conftoken);
  body["bo_tk"] = draft.Reveal(p.boToken);
  body["isbo"] = p.isbo;
  body["is100Bo"] = p.is100Bo;
  body["sharingrole"] = p.sharingRole;
  body["user"] = p.user;
  return body;
}

Json::Value NewWhiteboardOf(const Draft& draft, const NewWhiteboardParams_s& p) {
  Json::Value body = MeetingOf(draft, p);
  if (!p.docName.empty()) body["docName"] = p.docName;
  return body;
}

/// Servers spread their work by this number.
uint32_t HashOf(std::string_view aid) {
  uint32_t hash = 0;
  for (const unsigned char c : aid) hash = hash * 31 + c;
  if (hash > INT32_MAX) hash = 0 - hash;  // its distance from 0 as a signed number
  return hash % 1000;
}

void LogSent(const char* operation, const Welm::CStringT& id) {
  Welm::Log(Welm::LogLevel::Info, operation, ", reqID.GetCData() = ", id);
}

RequestPtr ForCollaborators(Draft draft, const CollaboratorParams_s& p,
                            const CollaboratorForm& form) {
  return draft.Segment(AsGiven(p.docId))
      .Segment("collaborators")
      .Json(BodyOf(p.entries, form))
      .Finish();
}

}  // namespace

int32_t CQuroCloudDocumentService::GetDocumentShareInfo(const DocRefParams_s& p, Text& id) {
  return Send(At(p.serverUrl, kGet, 607, "api/v2/documents")
                  .Segment(AsGiven(p.docId))
                  .Segment("shareinfo")
                  .Finish(),
              id, p.cgk);
}

int32_t CQuroCloudDocumentService::AddCollaborator(const CollaboratorParams_s& p, Text& id) {
  return Send(ForCollaborators(At(p.serverUrl, kPost, 608, "api/v4/documents"), p, kToAdd), id,
              p.cgk);
}

int32_t CQuroCloudDocumentService::UpdateCollaborator(const CollaboratorParams_s& p, Text& id) {
  return Send(ForCollaborators(At(p.serverUrl, kPatch, 609, "api/v3/documents"), p, kToUpdate), id,
              p.cgk);
}

int32_t CQuroCloudDocumentService::DeleteCollaborator(const CollaboratorParams_s& p, Text& id) {
  return Send(ForCollaborators(At(p.serverUrl, kDelete, 610, "api/v3/documents"), p, kToDelete), id,
              p.cgk);
}

int32_t CQuroCloudDocumentService::UpdateDocumentShareLink(const ShareLinkParams_s& p, Text& id) {
  return Send(At(p.serverUrl, kPost, 611, kDocuments)
                  .Segment(AsGiven(p.docId))
                  .Segment("link")
                  .Json(Welm::ObjectOf({{"shareScope", p.shareScope}, {"shareRole", p.shareRole}}))
                  .Finish(),
              id, p.cgk);
}

int32_t CQuroCloudDocumentService::GetContacts(const Text& searchKey, const Text& context,
                                               Text& id) {
  return Send(At("", kGet, 615, "api/v3/contacts")
                  .Needs(searchKey)
                  .Needs(context)
                  .Query("key", Escaped(searchKey))
                  .Finish(),
              id);
}

// Whiteboards.

int32_t CQuroCloudDocumentService::ShareExistedWhiteboard(const ExistedWhiteboardShareParams_s& p,
                                                          Text& id) {
  constexpr char kPath[] = "api/v2/documents";
  const Text server = p.serverUrl.empty() ? m_core.context.GetDocsServerURL() : p.serverUrl;
  // The meeting's token takes the place of its key.
  Draft draft = m_confWbkCtx.token.IsEmpty() ? At(server, kPost, 613, kPath)
                                             : AtWithoutQmk(server, kPost, 613, kPath);
  const int32_t isSent =
      Send(draft.Segment(AsGiven(p.docId))
               .Segment("conference")
               .Needs(p.confId)
               .HeaderIfSet("wbk", m_core.context.ForServer(server, m_confWbkCtx.token))
               .Json(MeetingOf(draft, p))
               .Finish(),
           id);
  if (isSent) LogSent("ShareExistedWhiteboard", id);
  return isSent;
}

int32_t CQuroCloudDocumentService::ShareNewWhiteboard(const NewWhiteboardParams_s& p, Text& id) {
  Draft draft = At("", kPost, 614, "api/v1/license");
  Json::Value body = NewWhiteboardOf(draft, p);
  if (p.templateId.empty()) {
    draft.Path("documents/conference");
  } else {
    draft.Path("templates").Segment(AsGiven(p.templateId)).Path("conference/copy");
    body["isGlobalTemplate"] = p.isGlobalTemplate;
  }
  const int32_t isSent = Send(draft.Needs(p.confId).Json(body).Finish(), id);
  if (isSent) LogSent("ShareNewWhiteboard", id);
  return isSent;
}

int32_t CQuroCloudDocumentService::ShareNewWhiteboardV2(const NewWhiteboardParamsV2_s& p,
                                                        Text& id) {
  const Text server = GetDocServerURL();
  Draft draft = At(server, kPost, 614, "api/v2/license");
  Json::Value body = NewWhiteboardOf(draft, p);
  body["wbConfToken"] = draft.Reveal(p.wbConfToken);
  if (p.templateId.empty()) {
    draft.Path("documents/conference");
  } else {
    draft.Path("templates").Segment(AsGiven(p.templateId)).Path("conference/copy");
    body["accountId"] = p.accountId;
    body["templateType"] = p.templateType;
    body["templateId"] = p.templateId;
  }
  return Send(draft.Needs(p.confId)
                  .Header("wbk", m_core.context.ForServer(server, m_confWbkCtx.token))
                  .Header("x_qm_aid", p.aid)
                  .Header("x-qm-haid", std::to_string(HashOf(p.aid)))
                  .Json(body)
                  .Finish(),
              id);
}

int32_t CQuroCloudDocumentService::ShareWBInChat(const ChatShareParams_s& p, Text& id) {
  const Text server = GetDocServerURL();
  Json::Value body;
  body["id"] = p.id;
  body["type"] = p.type;
  for (const ChatShareInfo_s& info : p.shareInfos) {
    body["shareInfos"].append(Welm::ObjectOf(
        {{"docId", info.docId}, {"previewFileId", info.previewFileId}, {"role", info.role}}));
  }
  return Send(AtWithoutQmk(server, kPost, 637, "api/v1/documents/chat/collaborators")
                  .Header("qm_wb_client_qak", m_core.context.ForServer(server, m_wbkCtx.token))
                  .NoCommonHeaders()
                  .Json(body)
                  .Finish(),
              id);
}

// Room systems.

int32_t CQuroCloudDocumentService::RevokeClientQHPair(const Text& serverUrl, const Text& docId,
                                                      const Secret& authCode, Text& id) {
  return Send(At(serverUrl, kGet, 616, kDocuments)
                  .Segment(AsGiven(docId))
                  .Path("revoke/qh/authcode")
                  .Needs(authCode)
                  .Header("auth-code", authCode.Reveal())
                  .Finish(),
              id);
}

int32_t CQuroCloudDocumentService::RefreshQHAuthCode(const Text& serverUrl, const Text& docId,
                                                     const Secret& authCode, Text& id) {
  return Send(At(serverUrl, kPost, 617, kDocuments)
                  .Segment(AsGiven(docId))
                  .Path("refresh/qh/authcode")
                  .Needs(authCode)
                  .Header("auth-code", authCode.Reveal())
                  .Version()
                  .Finish(),
              id);
}

int32_t CQuroCloudDocumentService::ChangeOwner(const OwnerChangeParams_s& p, Text& id) {
  Draft draft = At(p.serverUrl, kPatch, 624, p.premeeting ? "api/v1" : "api/v2");
  Json::Value body;
  if (p.premeeting) {
    body["qhUserId"] = p.qhUserId;
    body["qmcUserId"] = p.qmcUserId;
  } else {
    body["code"] = p.code.Reveal();
    draft.Carries(p.code);
  }
  return Send(draft.Path("qh/documents")
                  .Segment(AsGiven(p.docId))
                  .Path(p.premeeting ? "owner/premeeting" : "owner")
                  .HeaderIfSet("auth-code", RoomCodeOr(p.authCode))
                  .HeaderIfSet("jmak", p.jmak)
                  .Json(body)
                  .Finish(),
              id);
}

int32_t CQuroCloudDocumentService::GetOwnerCode(const OwnerCodeParams_s& p, Text& id) {
  return Send(At(p.serverUrl, kGet, 629, "api/v1/qh/documents")
                  .Segment(AsGiven(p.docId))
                  .Path("owner/code")
                  .HeaderIfSet("auth-code", RoomCodeOr(p.authCode))
                  .Finish(),
              id);
}
