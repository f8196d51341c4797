#include <meeting.pb.h>
#include <profile.pb.h>

#include "host/tour.h"

/// Both objects are made from the bytes that servers send.
void ShowModel(Tour& tour) {
  com::norvane::webapp::proto::MeetingProto meeting;
  meeting.set_topic("Plans for spring");
  meeting.set_meetingnumber(1234567890);
  const auto item = tour.api.CreateMeetingItemFromBytes(meeting.SerializeAsString());
  Require(item != nullptr, "no meeting");
  printf("meeting  %s, %s, %s\n", item->GetTopic().c_str(),
         item->GetFormattedMeetingNumber().c_str(), item->GetJoinUrl().c_str());

  com::norvane::webapp::proto::UserProfile user;
  user.set_name("Ann Example");
  user.set_roomname("Blue room");
  const auto profile = tour.api.CreateUserProfileFromBytes(user.SerializeAsString());
  Require(profile != nullptr, "no profile");
  printf("profile  %s, %s\n", profile->GetName().c_str(), profile->GetRoomName().c_str());
}
