#include "model/factory.h"

#include <meeting.pb.h>
#include <profile.pb.h>
#include <request.pb.h>

#include "model/meeting_file.h"
#include "model/meeting_item.h"
#include "model/user_profile.h"
#include "serialize/message_buffer.h"

using namespace com::norvane::webapp::proto;

bool SerializeMeetingItem(quro_data::INVMeetingItem* item, std::string& bytes) {
  auto* const meeting = dynamic_cast<CNVMeetingItem*>(item);
  if (!meeting) return false;
  Request request;
  meeting->WriteToProto(*request.mutable_meeting(), true);
  return SerializeProtoToBuffer(request, bytes);
}

// Meetings

ModelFactory::MeetingItem ModelFactory::CreateMeetingItemFromBytes(std::string_view bytes) {
  auto item = std::make_unique<CNVMeetingItem>(&m_core);
  if (bytes.empty()) return item;
  MeetingProto meeting;
  if (!ParseProtoFromBuffer(meeting, bytes)) return nullptr;
  item->ReadFromProto(meeting);
  return item;
}

ModelFactory::MeetingItem ModelFactory::CloneMeetingItem(const quro_data::INVMeetingItem* item) {
  auto clone = std::make_unique<CNVMeetingItem>(&m_core);
  return CopyMeetingItem(clone.get(), item) ? std::move(clone) : nullptr;
}

/// Without those who take part: a copy is a new meeting. Copied onto itself it stays as it is.
int ModelFactory::CopyMeetingItem(quro_data::INVMeetingItem* to,
                                  const quro_data::INVMeetingItem* from) {
  auto* const target = dynamic_cast<CNVMeetingItem*>(to);
  const auto* const source = dynamic_cast<const CNVMeetingItem*>(from);
  if (!target || !source) return 0;
  if (target == source) return 1;
  *target = *source;
  target->ClearAttendees();
  return 1;
}

int ModelFactory::MeetingItemToBytes(quro_data::INVMeetingItem* item, std::string& bytes) {
  bytes.clear();
  if (!item) return 1;
  auto* const meeting = dynamic_cast<CNVMeetingItem*>(item);
  if (!meeting) return 0;
  MeetingProto message;
  meeting->WriteToProto(message, false);
  return SerializeProtoToBuffer(message, bytes);
}

int ModelFactory::LoadMeetingItemsFromFile(const Text& path, MeetingItem* items, uint32_t& count) {
  MeetingListProto list;
  if (!items || !count || !LoadMeetingList(path, list)) return 0;
  count = std::min(count, uint32_t(list.meetings_size()));
  for (uint32_t i = 0; i < count; ++i) {
    auto item = std::make_unique<CNVMeetingItem>(&m_core);
    item->ReadFromProto(list.meetings(int(i)));
    items[i] = std::move(item);
  }
  return 1;
}

int ModelFactory::SaveMeetingItemsToFile(const Text& path, quro_data::INVMeetingItem* const* items,
                                         uint32_t count) {
  if (!items || !count) return 0;
  MeetingListProto list;
  for (uint32_t i = 0; i < count; ++i) {
    auto* const item = dynamic_cast<CNVMeetingItem*>(items[i]);
    if (item) item->WriteToProto(*list.add_meetings(), false);
  }
  return SaveMeetingList(path, list);
}

// Profiles and layouts

ModelFactory::UserProfile ModelFactory::CreateUserProfile() {
  return std::make_unique<CNVUserProfile>();
}

ModelFactory::UserProfile ModelFactory::CreateUserProfileFromBytes(std::string_view bytes) {
  com::norvane::webapp::proto::UserProfile message;
  if (!ParseProtoFromBuffer(message, bytes)) return nullptr;
  auto profile = std::make_unique<CNVUserProfile>();
  profile->ReadFromProto(message);
  return profile;
}

ModelFactory::MeetingLayout ModelFactory::CreateMeetingLayout() {
  return std::make_unique<CNVMeetingLayout>();
}

ModelFactory::MeetingLayout ModelFactory::CreateMeetingLayoutFromBytes(std::string_view bytes) {
  CustomVideoLayout message;
  if (!ParseProtoFromBuffer(message, bytes)) return nullptr;
  auto layout = std::make_unique<CNVMeetingLayout>();
  layout->ReadFromProto(message);
  return layout;
}
