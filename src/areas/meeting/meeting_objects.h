// Makes the data of meetings that hosts fill, keep and pass on.
#pragma once

#include "core/hub_core.h"
#include "meeting/meeting_objects.h"

class MeetingObjects : public virtual IMeetingObjects {
 public:
  explicit MeetingObjects(HubCore& core) : m_core(core) {}

  LaunchConfParameter CreateLaunchConfParameter() override;
  void ReleaseLaunchConfParameter(LaunchConfParameter) override {}

  MeetingHistoryItem CreateMeetingHistoryItem() override;
  MeetingHistoryItem CloneMeetingHistoryItem(const quro_data::IQMMeetingHistoryItem* item) override;

  TeleConfResult CreateTeleConfResult() override;
  void ReleaseTeleConfResult(TeleConfResult) override {}
  TeleConfParams CreateTeleConfParams() override;
  void ReleaseTeleConfParams(TeleConfParams) override {}

 private:
  HubCore& m_core;
};
