// The file in which the client keeps its meetings: one MeetingListProto.
#pragma once

#include "platform/text.h"

namespace com::norvane::webapp::proto {
class MeetingListProto;
}

/// False, and no meetings, for a file that can't be read or holds none.
bool LoadMeetingList(const Welm::CStringT& path,
                     com::norvane::webapp::proto::MeetingListProto& meetings);

/// False leaves the old file as it was.
bool SaveMeetingList(const Welm::CStringT& path,
                     const com::norvane::webapp::proto::MeetingListProto& meetings);
