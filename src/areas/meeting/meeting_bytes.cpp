#include "areas/meeting/meeting_bytes.h"

#include <response.pb.h>

#include "areas/meeting/web_calls.h"
#include "crypto/core/gzip.h"
#include "crypto/encodings.h"
#include "model/meeting_item.h"
#include "model/user_profile.h"

using namespace com::norvane::webapp::proto;

bool MeetingBytes::DecodeMeetingResponseBlob(const Text& text, MeetingResponseBlobInfo_s& info) {
  constexpr int32_t kInMeeting = 1;
  std::string compressed, bytes;
  Response reply;
  const bool hasMeeting = crypto::FromBase64(text, compressed) &&
                          crypto::Gunzip(compressed, bytes) && ParseProtoFromBuffer(reply, bytes) &&
                          reply.has_meeting();
  if (!hasMeeting) return false;
  info.item = ReadItem(m_core, reply.meeting());
  m_core.ApplyServerDomainFromResponse(nullptr, reply, kInMeeting, info.serverDomain);
  info.profile = MakeProfile(reply);
  return true;
}

bool MeetingBytes::SerializeMeetingItemToBuffer(const quro_data::INVMeetingItem* item,
                                                std::string& bytes) {
  const auto* const meeting = dynamic_cast<const CNVMeetingItem*>(item);
  if (!meeting) return false;
  MeetingProto message;
  CNVMeetingItem(*meeting).WriteToProto(message, false);
  return SerializeProtoToBuffer(message, bytes);
}

bool MeetingBytes::SerializeUserProfileToBuffer(const NV_webservice::INVUserProfile* profile,
                                                std::string& bytes) {
  const auto* const ours = dynamic_cast<const CNVUserProfile*>(profile);
  if (!ours) return false;
  UserProfile message;
  ours->WriteToProto(message);
  return SerializeProtoToBuffer(message, bytes);
}
