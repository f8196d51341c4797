// Whole messages on their way out, and drafts.
#include "areas/calendar_mail/mail/mail_row.h"
#include "platform/guid.h"

namespace {

using namespace mail_rows;
using Text = Welm::CStringT;

constexpr auto kDraft = &MailDraftRequest::m_draftId;

void WriteMessage(Draft& draft, MailSendRequest& r) {
  const Text boundary = Welm::WelmGUID().GetStr(1);
  draft.Header("Content-Type", "multipart/related; boundary=\"" + boundary + "\"")
      .Body(
          Joined({"--", boundary, "\r\nContent-Type: application/json; charset=UTF-8\r\n\r\n",
                  r.m_metadata, "\r\n\r\n--", boundary, "\r\nContent-Type: message/rfc822\r\n\r\n",
                  r.m_rawMessage, "\r\n--", boundary, "--\r\n"}),
          kNoContentType);
}

// In pieces.

void WriteUploadStart(Draft& draft, MailUploadUrlRequest& r) {
  draft.Method(r.m_isUpdate ? kPut : kPost)
      .Needs(r.m_uploadPath)
      .Path(r.m_uploadPath)
      .Query("uploadType", "resumable")
      .Header("X-Upload-Content-Type", "message/rfc822")
      .Header("X-Upload-Content-Length", std::to_string(r.m_totalSize))
      .Body(r.m_metadata, kNoContentType);
}

void WriteUploadPiece(Draft& draft, MailUploadRequest& r) {
  const int64_t begin = r.m_rangeStart, end = begin + int64_t(r.m_chunk.size()) - 1;
  draft.Link(r.m_uploadUrl)
      .Header("Content-Type", "message/rfc822")
      .Header("Content-Range", "bytes " + std::to_string(begin) + "-" + std::to_string(end) + "/" +
                                   std::to_string(r.m_totalSize))
      .Body(r.m_chunk, kNoContentType);
}

void WriteUploadQuery(Draft& draft, MailUploadRequest& r) {
  draft.Link(r.m_uploadUrl).Header("Content-Range", "bytes */" + std::to_string(r.m_totalSize));
}

// Drafts.

void WriteDraftList(Draft& draft, MailDraftListRequest& r) {
  if (r.m_maxResults != "0") draft.Query("maxResults", AsGiven(r.m_maxResults));
  draft.Query("q", Escaped(r.m_after == "0" ? "" : "(after:" + r.m_after + ")"));
}

void WriteDraftIds(Draft& draft, MailDraftIdsRequest& r) {
  Text query;
  for (const Text& id : r.m_rfc822MessageIds) {
    query += (query.empty() ? "rfc822msgid:" : " OR rfc822msgid:") + id;
  }
  draft.RefuseIf(r.m_rfc822MessageIds.empty());
  WritePageToken(draft, r);
  draft.Query("q", Escaped(query));
}

constexpr MailRow kRows[] = {
    Post<WriteMessage>(12002, "messages/send?uploadType=multipart", kUpload | kLarge),
    Post<WriteMessage>(12015, "drafts?uploadType=multipart", kToken | kUpload | kLarge),
    Post<WriteMessage>(12016, "drafts/send?uploadType=multipart", kToken | kUpload | kLarge),
    Put<kDraft, WriteMessage>(12029, "drafts/{}?uploadType=multipart", kToken | kUpload | kLarge),
    Delete<kDraft>(12036, "drafts/{}", kToken),
    Get<WriteDraftList>(12030, "drafts", kToken),
    Get<WriteDraftIds>(12034, "drafts?includeSpamTrash=true"),
    Post<WriteUploadStart>(12032, "", kToken | kUpload | kUtf8JsonType),
    Put<WriteUploadPiece>(12031, "/", kToken | kLarge),
    Put<WriteUploadQuery>(12033, "/"),
};

}  // namespace

constinit const std::span<const MailRow> g_sendingRows = kRows;
