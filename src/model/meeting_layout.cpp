#include "model/meeting_layout.h"

#include <meeting.pb.h>

#include <algorithm>
#include <ranges>

#include "model/base64_message.h"

void CNVMeetingLayout::ReadFromProto(const CustomVideoLayout& layout) {
  MeetingLayoutMembers& members = *this;
  members = {};
  FromProtoToData(layout, members);
}

void CNVMeetingLayout::WriteToProto(CustomVideoLayout& layout) const {
  FromDataToProto(static_cast<const MeetingLayoutMembers&>(*this), layout);
}

bool CNVMeetingLayout::ReadFromBase64(const Text& text) {
  CustomVideoLayout layout;
  if (!FromBase64(text, layout)) return false;
  ReadFromProto(layout);
  return true;
}

bool CNVMeetingLayout::WriteToBase64(Text& text) const {
  CustomVideoLayout layout;
  WriteToProto(layout);
  return ToBase64(layout, text);
}

void CNVMeetingLayout::CopyFrom(const quro_data::INVMeetingLayout* other) {
  if (!other || other == this) return;
  SetMyPassportId(other->GetMyPassportId());
  SetItems(other->GetItems());
  SetMappings(other->GetMappings());
  SetRelations(other->GetRelations());
}

bool CNVMeetingLayout::HasItemHostText(const Text& layoutId) const {
  const VideoLayoutItemRecord* const item = FindItem(layoutId);
  return item && !item->hostText1.empty();
}

const VideoLayoutItemRecord* CNVMeetingLayout::FindItem(const Text& layoutId) const {
  if (layoutId.empty()) return nullptr;
  const auto fromTheEnd = items | std::views::reverse;
  const auto item = std::ranges::find(fromTheEnd, layoutId, &VideoLayoutItemRecord::layoutId);
  return item == fromTheEnd.end() ? nullptr : &*item;
}
