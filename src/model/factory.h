// Makes meetings, profiles and layouts for the host.
#pragma once

#include "core/hub_core.h"
#include "web_service_api.h"

/// As the servers take it: the meeting within a request, without its invitation texts. False for an
/// item that is none of the module's.
bool SerializeMeetingItem(quro_data::INVMeetingItem* item, std::string& bytes);

class ModelFactory : public virtual INVWebServiceAPI {
 public:
  explicit ModelFactory(HubCore& core) : m_core(core) {}

  MeetingItem CreateMeetingItemFromBytes(std::string_view bytes) override;
  void ReleaseMeetingItem(MeetingItem) override {}
  MeetingItem CloneMeetingItem(const quro_data::INVMeetingItem* item) override;
  int CopyMeetingItem(quro_data::INVMeetingItem* to,
                      const quro_data::INVMeetingItem* from) override;
  int MeetingItemToBytes(quro_data::INVMeetingItem* item, std::string& bytes) override;
  int FreeSerializedBuffer(std::string) override { return 1; }
  int LoadMeetingItemsFromFile(const Text& path, MeetingItem* items, uint32_t& count) override;
  int SaveMeetingItemsToFile(const Text& path, quro_data::INVMeetingItem* const* items,
                             uint32_t count) override;

  UserProfile CreateUserProfile() override;
  UserProfile CreateUserProfileFromBytes(std::string_view bytes) override;
  void ReleaseUserProfile(UserProfile) override {}

  MeetingLayout CreateMeetingLayout() override;
  MeetingLayout CreateMeetingLayoutFromBytes(std::string_view bytes) override;
  void ReleaseMeetingLayout(MeetingLayout) override {}

 private:
  HubCore& m_core;
};
