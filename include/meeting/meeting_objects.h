// Data of meetings that hosts fill, keep and pass on. What is made here belongs to the host, which
// gives it back before it ends the module.
#pragma once

#include <memory>

#include "records/launch_parameters.h"
#include "records/meeting_history.h"
#include "records/tele_conference.h"

/// Joins the factory.
class IMeetingObjects {
 public:
  virtual ~IMeetingObjects() = default;

  using LaunchConfParameter = std::unique_ptr<NV_webservice::IQuroLaunchConfParameter>;
  virtual LaunchConfParameter CreateLaunchConfParameter() = 0;
  virtual void ReleaseLaunchConfParameter(LaunchConfParameter parameters) = 0;

  using MeetingHistoryItem = std::unique_ptr<quro_data::IQMMeetingHistoryItem>;
  virtual MeetingHistoryItem CreateMeetingHistoryItem() = 0;
  /// Null without an item to copy.
  virtual MeetingHistoryItem CloneMeetingHistoryItem(
      const quro_data::IQMMeetingHistoryItem* item) = 0;

  using TeleConfResult = std::unique_ptr<NV_webservice::IQuroTeleConfResult>;
  virtual TeleConfResult CreateTeleConfResult() = 0;
  virtual void ReleaseTeleConfResult(TeleConfResult result) = 0;

  using TeleConfParams = std::unique_ptr<NV_webservice::IQuroTeleConfParams>;
  virtual TeleConfParams CreateTeleConfParams() = 0;
  virtual void ReleaseTeleConfParams(TeleConfParams params) = 0;
};
