#include "model/reply_models.h"

#include <response.pb.h>

#include "model/meeting_item.h"
#include "model/user_profile.h"

using namespace com::norvane::webapp::proto;
using NV_webservice::httprequest::IWebAddresses;

MeetingItemPtr ReadItem(IWebAddresses& hub, const MeetingProto& meeting) {
  auto item = std::make_shared<CNVMeetingItem>(&hub);
  item->ReadFromProto(meeting);
  return item;
}

MeetingItemPtr MakeItem(IWebAddresses& hub, const Response& reply) {
  return reply.has_meeting() ? ReadItem(hub, reply.meeting()) : nullptr;
}

std::shared_ptr<CNVUserProfile> MakeProfile(const Response& reply) {
  if (!reply.has_profile()) return nullptr;
  auto profile = std::make_shared<CNVUserProfile>();
  profile->ReadFromProto(reply.profile());
  return profile;
}
