#include "areas/chat/rich_message.h"

#include <messenger.pb.h>

#include "crypto/encodings.h"
#include "platform/files.h"
#include "serialize/message_buffer.h"
#include "serialize/utf8.h"

using namespace messengerproto;
using Welm::CStringT;

namespace {

void Write(const RichStyleItem& item, bool fileNameOnly, FontStyteItem& message) {
  const CStringT name = Welm::CFileName(item.fileName).GetFileNamePart();
  message.set_firstint(item.value2);
  message.set_secondint(item.value3);
  message.set_fileid(Utf8(item.fileId));
  message.set_filename(Utf8(fileNameOnly ? name : item.fileName));
  message.set_firstuint(item.value6);
  message.mutable_imagesize()->set_width(item.imageNumber1);
  message.mutable_imagesize()->set_height(item.imageNumber2);
  message.set_firstlong(item.value8);
  message.set_reserve1(Utf8(item.reserve1));
  message.set_reserve2(Utf8(item.reserve2));
}

RichStyleItem Read(const FontStyteItem& message) {
  return {.value2 = message.firstint(),
          .value3 = message.secondint(),
          .fileId = message.fileid(),
          .fileName = message.filename(),
          .value6 = message.firstuint(),
          .imageNumber1 = message.imagesize().width(),
          .imageNumber2 = message.imagesize().height(),
          .value8 = message.firstlong(),
          .reserve1 = message.reserve1(),
          .reserve2 = message.reserve2()};
}

void WriteMail(const RichMessageStyle& style, MailInfo& mail) {
  mail.set_mailtitle(Utf8(style.mailTitle));
  mail.set_fromjid(Utf8(style.mailFromJid));
  mail.set_fromname(Utf8(style.mailFromName));
  mail.set_mailbody(Utf8(style.mailBody));
  mail.set_firstlong(style.mailNumber);
  mail.set_mailid(Utf8(style.mailId));
  mail.set_extinfo(Utf8(style.mailExtInfo));
}

void ReadMail(const MailInfo& mail, RichMessageStyle& style) {
  if (mail.has_mailtitle()) style.mailTitle = mail.mailtitle();
  if (mail.has_fromjid()) style.mailFromJid = mail.fromjid();
  if (mail.has_fromname()) style.mailFromName = mail.fromname();
  if (mail.has_mailbody()) style.mailBody = mail.mailbody();
  if (mail.has_firstlong()) style.mailNumber = mail.firstlong();
  if (mail.has_mailid()) style.mailId = mail.mailid();
  if (mail.has_extinfo()) style.mailExtInfo = mail.extinfo();
}

}  // namespace

bool RichMessages::EncodeRichMessage(const RichMessageStyle& style, int32_t fileNameOnly,
                                     CStringT& text) {
  FontStyte message;
  for (const auto& [key, items] : style.items) {
    for (const RichStyleItem& item : items) {
      FontStyteItem& written = *message.add_fontstyteitems();
      written.set_type(key);
      Write(item, fileNameOnly, written);
    }
  }
  if (style.mailNumber > 0) WriteMail(style, *message.mutable_mailinfo());
  for (const CStringT& preview : style.previews) {
    message.add_apppreviewcards()->set_payload(Utf8(preview));
  }
  if (!style.declineMeetingId.empty()) {
    message.mutable_declinemsg()->set_meetingid(Utf8(style.declineMeetingId));
  }
  std::string bytes;
  if (!SerializeProtoToBuffer(message, bytes) || bytes.empty()) return false;
  text = crypto::ToBase64(bytes);
  return true;
}

/// Previews are added to those that are there.
bool RichMessages::DecodeRichMessage(const CStringT& text, RichMessageStyle& style) {
  style.items.clear();
  for (CStringT* part : {&style.mailTitle, &style.mailFromJid, &style.mailFromName, &style.mailBody,
                         &style.declineMeetingId}) {
    part->clear();
  }
  style.mailNumber = 0;

  std::string bytes;
  FontStyte message;
  if (!crypto::FromBase64(text, bytes) || bytes.empty()) return false;
  if (!ParseProtoFromBuffer(message, bytes)) return false;
  for (const FontStyteItem& item : message.fontstyteitems()) {
    if (!item.has_type() || !item.has_firstint() || !item.has_secondint()) continue;
    style.items[item.type()].push_back(Read(item));
  }
  ReadMail(message.mailinfo(), style);
  for (const AppPreviewCard& card : message.apppreviewcards()) {
    if (card.has_payload()) style.previews.emplace_back(card.payload());
  }
  if (message.has_declinemsg()) style.declineMeetingId = message.declinemsg().meetingid();
  return true;
}
