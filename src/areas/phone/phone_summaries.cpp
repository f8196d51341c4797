// What the host shows of phone records that it holds only as texts.
#include <algorithm>

#include "areas/phone/phone_api.h"

namespace {

using Text = Welm::CStringT;
using Files = std::vector<PBXPhoneMessageMediaFileData>;

constexpr int32_t kFirstList = 0;  // the others hold what has been changed or deleted

Text ValueOf(const Optional<Text>& text) {
  return text.present ? text.value : Text();
}

bool IsMissed(const CloudPBXCallHistoryItem& call) {
  constexpr const char* kTaken[] = {"Call connected", "Park", "Parked", "Answered by Other Member"};
  if (call.historyType.present && call.historyType.value != kFirstList) return false;
  if (call.direction.present && call.direction.value != "Inbound") return false;
  return !call.result.present || std::ranges::find(kTaken, call.result.value) == std::end(kTaken);
}

template <class Record, class Info>
void AddIfKnown(const Record& record, Info info, std::vector<Info>& infos) {
  info.id = record.id;
  info.fromNumber = ValueOf(record.fromPhoneNumber);
  info.fromJid = ValueOf(record.fromJid);
  if (!info.id.empty() && !info.fromNumber.empty()) infos.push_back(std::move(info));
}

// The preview of a message with files.

bool IsImage(const PBXPhoneMessageMediaFileData& file) {
  return file.fileType >= 1 && file.fileType <= 3;
}

bool IsFile(const PBXPhoneMessageMediaFileData& file) {
  return file.fileType == 0 || file.fileType == 4 || file.fileType == 5;
}

/// Ends with a whole word, or at least with a whole character.
Text Shorten(const Text& text, size_t most) {
  if (text.size() <= most) return text;
  const auto isInsideCharacter = [&](size_t i) { return (text[i] & 0xC0) == 0x80; };
  size_t end = text.substr(0, most).rfind(' ');
  if (end == Text::npos) {
    for (end = most; end > 0 && isInsideCharacter(end);) --end;
  }
  return text.substr(0, end) + "...";
}

Text Count(size_t count, const char* thing) {
  return std::to_string(count) + " " + thing + (count < 2 ? "" : "s");
}

Text Preview(const Text& text, const Files& files) {
  constexpr size_t kRoomBesideFiles = 34, kRoomBesideImages = 33;
  const auto file = std::ranges::find_if(files, IsFile);
  const bool hasFile = file != files.end(), hasImage = std::ranges::any_of(files, IsImage);
  if (!hasFile && !hasImage) return text;
  if (!text.empty()) {
    const Text shortText = Shorten(text, hasFile ? kRoomBesideFiles : kRoomBesideImages);
    return shortText + "(" + Count(files.size(), hasFile ? "File" : "Image") + ")";
  }
  if (!hasFile) return Count(files.size(), "Image");
  if (files.size() < 2) return file->name;
  return file->name + " and " + std::to_string(files.size() - 1) + " more";
}

void ListMembers(const PBXPhoneMessageData& message, std::vector<PBXMessageMemberInfo_s>& members) {
  members.clear();
  for (const PBXPhoneMessageContactData& to : message.toContacts) {
    members.push_back({to.numberE164, ValueOf(to.jid), ValueOf(to.displayName)});
  }
  const PBXPhoneMessageContactData& from = message.fromContact;
  members.push_back({ValueOf(from.displayName), ValueOf(from.jid), from.numberE164});
}

}  // namespace

bool PhoneApi::DecodeMissedCallInfos(const Text& text, std::vector<PBXMissedCallInfo_s>& calls) {
  NV_webservice::CloudPBXSyncResponse sync;
  if (!m_phone.DecodeResolvedSyncResponse(text, sync)) return false;
  for (const auto& call : sync.callHistoryItems) {
    if (IsMissed(*call)) AddIfKnown(*call, PBXMissedCallInfo_s(), calls);
  }
  return true;
}

bool PhoneApi::DecodeVoicemailInfos(const Text& text, std::vector<PBXVoicemailInfo_s>& voicemails) {
  NV_webservice::CloudPBXSyncResponse sync;
  if (!m_phone.DecodeResolvedSyncResponse(text, sync)) return false;
  for (const auto& mail : sync.voiceMailItems) {
    if (mail->voiceMailType.present && mail->voiceMailType.value != kFirstList) continue;
    PBXVoicemailInfo_s info;
    if (mail->mailType.present) info.mailType = mail->mailType.value;
    const auto& attachments = mail->attachments;
    if (!attachments.empty() && attachments[0].duration.present) {
      info.duration = attachments[0].duration.value;
    }
    AddIfKnown(*mail, std::move(info), voicemails);
  }
  return true;
}

bool PhoneApi::DecodePhoneMessageInfo(const Text& text, PBXMessageInfo_s& summary) {
  constexpr int32_t kThroughExtension = 1, kInGroup = 2, kWithFiles = 2;
  PBXPhoneMessageData message;
  if (!m_phone.DecodePhoneMessage(text, message)) return false;
  summary.sessionId = message.sessionId;
  summary.messageId = message.msgId;
  const PBXPhoneMessageContactData& from = message.fromContact;
  if (message.msgText.present) summary.text = message.msgText.value;
  if (!from.numberE164.empty()) summary.senderNumber = from.numberE164;
  if (from.jid.present) summary.senderJid = from.jid.value;

  const PBXExtensionData& through = message.forward.value;
  if (message.forward.present && through.level != 0) {
    const bool isGroup = through.level == 2 || through.level == 3;
    summary.kind = isGroup ? kInGroup : kThroughExtension;
    if (isGroup && !through.name.empty()) summary.forwardName = through.name;
  }
  if (message.toContacts.size() >= 2) {
    ListMembers(message, summary.members);
    summary.kind = kInGroup;
  }
  if (message.msgType == kWithFiles) summary.text = Preview(summary.text, message.mediaFiles);
  return !summary.messageId.empty() && !summary.senderNumber.empty();
}
