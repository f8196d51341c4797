// Many requests to a mailbox as one, each a part of the body.
#include "areas/calendar_mail/mail/mail_row.h"
#include "platform/guid.h"

namespace {

using namespace mail_rows;
using Text = Welm::CStringT;

/// Ids come from other people's mail, and may not leave their place here either.
Text IdIn(Draft& draft, const Text& id) {
  return draft.Needs(id).SegmentOf(AsGiven(id));
}

/// Google takes "me" for the user whom the token belongs to.
Text MailboxOf(Draft& draft, const MailAPIBaseRequest& r) {
  if (r.m_mailProvider != r.kGoogle) return "/quromail/v1/users/" + IdIn(draft, r.m_userId);
  return "/gmail/v1/users/" + (r.m_userId.empty() ? Text("me") : IdIn(draft, r.m_userId));
}

/// Each part is what follows its "Content-Type".
void WriteParts(Draft& draft, const std::vector<Text>& parts) {
  const Text boundary = Welm::WelmGUID().GetStr(1);
  Text body;
  for (const Text& part : parts) {
    body += "--" + boundary + "\nContent-Type: application/http\n" + part;
  }
  draft.Header("Content-Type", "multipart/mixed; boundary=\"" + boundary + "\"")
      .Body(body + "--" + boundary + "--\n", kNoContentType);
}

Text LabelPart(Draft& draft, const char* method, const Text& mailbox, const Text& labelId) {
  const Text id = IdIn(draft, labelId);
  return "Content-ID: " + id + "\n\n" + method + mailbox + "/labels/" + id + "\n";
}

void WriteLabelParts(Draft& draft, const char* method, const MailLabelsRequest& r) {
  const Text mailbox = MailboxOf(draft, r);
  std::vector<Text> parts;
  for (const Text& id : r.m_labelIds) {
    parts.push_back(LabelPart(draft, method, mailbox, id) + "\n");
  }
  WriteParts(draft, parts);
}

/// Another form, with a boundary that never changes.
void WriteQueries(Draft& draft, const Text& path, const std::vector<Text>& ids) {
  Text body;
  for (const Text& id : ids) {
    body += "--quro_batch_boundary\r\nContent-Type: application/http\r\n\r\nGET " + path +
            IdIn(draft, id) + "\r\n";
  }
  draft.RefuseIf(ids.empty())
      .Header("Content-Type", "multipart/mixed; boundary=quro_batch_boundary")
      .Body(body + "--quro_batch_boundary--", kNoContentType);
}

void WriteLabelQueries(Draft& draft, MailLabelsRequest& r) {
  WriteLabelParts(draft, "GET ", r);
}

void WriteLabelDeletions(Draft& draft, MailLabelsRequest& r) {
  WriteLabelParts(draft, "DELETE ", r);
}

void WriteLabelUpdates(Draft& draft, MailLabelUpdatesRequest& r) {
  const Text mailbox = MailboxOf(draft, r);
  std::vector<Text> parts;
  for (const auto& [id, body] : r.m_labelUpdates) {
    parts.push_back(LabelPart(draft, "PUT ", mailbox, id) + "Content-Type: application/http\n\n" +
                    body + "\n");
  }
  WriteParts(draft, parts);
}

void WriteSettingQueries(Draft& draft, MailSettingsRequest& r) {
  const Text mailbox = MailboxOf(draft, r);
  std::vector<Text> parts;
  for (const Text& name : r.m_settingNames) {
    parts.push_back("\nGET " + mailbox + "/settings/" + name + "\n\n");
  }
  WriteParts(draft, parts);
}

void WriteThreadQueries(Draft& draft, MailThreadsRequest& r) {
  const bool isOwn = r.m_mailProvider == r.kOwnService;
  const Text mailbox = isOwn ? MailboxOf(draft, r) : Text("/gmail/v1/users/me");
  WriteQueries(draft, mailbox + "/threads/", r.m_threadIds);
}

/// Only the own service has it, whoever is asked.
void WriteMessageQueries(Draft& draft, MailMessagesRequest& r) {
  WriteQueries(draft, "/quromail/v1/users/" + IdIn(draft, r.m_userId) + "/messages/",
               r.m_messageIds);
}

constexpr MailRow kRows[] = {
    Post<WriteLabelUpdates>(12004, "", kBatch),
    Post<WriteLabelQueries>(12006, "", kBatch),
    Post<WriteLabelDeletions>(12007, "", kBatch),
    Post<WriteSettingQueries>(12056, "", kBatch),
    Post<WriteThreadQueries>(12128, "", kBatch | kLarge),
    Post<WriteMessageQueries>(12134, "", kBatch | kLarge),
};

}  // namespace

constinit const std::span<const MailRow> g_mailBatchRows = kRows;
