#include "model/meeting_file.h"

#include <meeting.pb.h>

#include "platform/files.h"
#include "serialize/message_buffer.h"

using com::norvane::webapp::proto::MeetingListProto;

bool LoadMeetingList(const Welm::CStringT& path, MeetingListProto& meetings) {
  std::string bytes;
  const bool isRead =
      !path.empty() && Welm::ReadFile(path, bytes) && ParseProtoFromBuffer(meetings, bytes);
  if (!isRead) meetings.Clear();
  return isRead;
}

bool SaveMeetingList(const Welm::CStringT& path, const MeetingListProto& meetings) {
  std::string bytes;
  return !path.empty() && SerializeProtoToBuffer(meetings, bytes) && Welm::ReplaceFile(path, bytes);
}
