// Makes the module's data objects for the host. What it makes belongs to the host, which gives it
// back before it ends the module.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "chat/chat_files_factory.h"
#include "meeting/meeting_objects.h"
#include "records/meeting_item.h"
#include "records/meeting_layout.h"
#include "records/user_profile.h"
#include "telemetry/monitor_log_service.h"
#include "url_command.h"

class INVWebServiceFactory : public virtual IChatFilesFactory, public virtual IMeetingObjects {
 public:
  // Meetings. What is made from bytes is null when they hold no such thing.

  using MeetingItem = std::unique_ptr<quro_data::INVMeetingItem>;
  /// Without bytes it is a new meeting.
  virtual MeetingItem CreateMeetingItemFromBytes(std::string_view bytes) = 0;
  virtual void ReleaseMeetingItem(MeetingItem item) = 0;
  /// Copies have no attendees. Null, or 0, without a meeting to copy.
  virtual MeetingItem CloneMeetingItem(const quro_data::INVMeetingItem* item) = 0;
  virtual int CopyMeetingItem(quro_data::INVMeetingItem* to,
                              const quro_data::INVMeetingItem* from) = 0;
  /// 1, and no bytes, without a meeting.
  virtual int MeetingItemToBytes(quro_data::INVMeetingItem* item, std::string& bytes) = 0;
  virtual int FreeSerializedBuffer(std::string bytes) = 0;

  /// `count` is how many items the array can take, and then how many it got. 0: the file can't be
  /// read, or saved; then nothing changes. Without items nothing is saved: delete the file instead.
  virtual int LoadMeetingItemsFromFile(const Welm::CStringT& path, MeetingItem* items,
                                       uint32_t& count) = 0;
  virtual int SaveMeetingItemsToFile(const Welm::CStringT& path,
                                     quro_data::INVMeetingItem* const* items, uint32_t count) = 0;

  // Profiles, and layouts of meetings.

  using UserProfile = std::unique_ptr<NV_webservice::INVUserProfile>;
  virtual UserProfile CreateUserProfile() = 0;
  virtual void ReleaseUserProfile(UserProfile profile) = 0;

  using MeetingLayout = std::unique_ptr<quro_data::INVMeetingLayout>;
  virtual MeetingLayout CreateMeetingLayout() = 0;
  virtual void ReleaseMeetingLayout(MeetingLayout layout) = 0;

  // Links that open the client.

  virtual std::unique_ptr<NV_webservice::ITLBUrlCmdTookit> CreateUrlCmdToolkit() = 0;
  virtual void ReleaseUrlCmdToolkit(std::unique_ptr<NV_webservice::ITLBUrlCmdTookit> toolkit) = 0;

  // The channels of the monitor log belong to the module.

  using MonitorLog = NV_webservice::IMonitorLogService;
  virtual MonitorLog* GetMonitorLogChannel1() = 0;  // telemetry of the client
  virtual MonitorLog* GetMonitorLogChannel2() = 0;  // telemetry of meetings
  virtual MonitorLog* GetIMPerfMonitorLogChannel() = 0;
  virtual MonitorLog* GetGeneralMonitorLogChannel() = 0;
  virtual MonitorLog* GetPhoneMonitorLogChannel() = 0;
  virtual MonitorLog* GetExtraMonitorLogChannel() { return nullptr; }
};
