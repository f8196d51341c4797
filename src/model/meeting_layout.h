// How the pictures of a meeting are laid out.
#pragma once

#include "records/meeting_layout_proto.h"

class CNVMeetingLayout final : public MeetingLayoutAccessors {
 public:
  using Text = Welm::CStringT;
  using CustomVideoLayout = com::norvane::webapp::proto::CustomVideoLayout;

  /// Nothing stays of what was there before.
  void ReadFromProto(const CustomVideoLayout& layout);
  void WriteToProto(CustomVideoLayout& layout) const;

  /// False for what is no layout; then nothing changes.
  bool ReadFromBase64(const Text& text) override;
  /// False, and nothing written, for an empty layout.
  bool WriteToBase64(Text& text) const override;
  /// A layout that is copied onto itself stays as it is.
  void CopyFrom(const quro_data::INVMeetingLayout* other) override;

  bool HasItemHostText(const Text& layoutId) const override;
  bool HasMyPassportId() const override { return !myPassportId.empty(); }
  bool HasMappings() const override { return !mappings.empty(); }
  bool HasItems() const override { return !items.empty(); }
  bool HasRelations() const override { return !relations.empty(); }
  Text GetFirstLayoutId() const override { return items.empty() ? Text() : items[0].layoutId; }
  /// Of several with that id the last one; null for an empty id.
  const VideoLayoutItemRecord* FindItem(const Text& layoutId) const override;
};
