#include "areas/meeting/meeting_objects.h"

#include "areas/meeting/launch_parameters.h"
#include "areas/meeting/meeting_history.h"
#include "areas/meeting/tele_conference.h"

MeetingObjects::LaunchConfParameter MeetingObjects::CreateLaunchConfParameter() {
  return std::make_unique<NV_webservice::CQuroLaunchConfParameter>(&m_core);
}

MeetingObjects::MeetingHistoryItem MeetingObjects::CreateMeetingHistoryItem() {
  return std::make_unique<QMMeetingHistoryItem>();
}

MeetingObjects::MeetingHistoryItem MeetingObjects::CloneMeetingHistoryItem(
    const quro_data::IQMMeetingHistoryItem* item) {
  auto clone = std::make_unique<QMMeetingHistoryItem>();
  return clone->CopyFrom(item) ? std::move(clone) : nullptr;
}

MeetingObjects::TeleConfResult MeetingObjects::CreateTeleConfResult() {
  return std::make_unique<CQuroTeleConfResult>();
}

MeetingObjects::TeleConfParams MeetingObjects::CreateTeleConfParams() {
  return std::make_unique<CQuroTeleConfParams>();
}
