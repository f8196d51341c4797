#include <cstdio>

#include "calls/meetings.h"
#include "host/tour.h"
#include "httprequest/http_request.h"

namespace {

using NV_webservice::httprequest::CHttpRequest;
using NV_webservice::httprequest::ConnectionPolicy;

/// Of all ways that were tried, the one that brought the reply calls back.
struct MeetingStart : qStartInstanceMeetingRequestEntity {
  explicit MeetingStart(std::string& told) : told(told) {}
  std::shared_ptr<CallbackableEntity> Clone() const override {
    return std::make_shared<MeetingStart>(*this);
  }
  void Invoke(CHttpRequest* request) override {
    if (!request || !m_startedMeeting) {
      told = "failed with code " + std::to_string(m_resultCode);
      return;
    }
    const bool isDirect = request->GetConnectionPolicy().proxyMode == ConnectionPolicy::NoProxy;
    told = m_startedMeeting->GetTopic() + ", " + m_startedMeeting->GetFormattedMeetingNumber() +
           (isDirect ? ", reached directly" : ", reached as the settings say");
  }
  std::string& told;
};

void StartMeeting(Tour& tour) {
  std::string told;
  const auto start = std::make_shared<MeetingStart>(told);
  start->m_meetingItem = tour.api.CreateMeetingItemFromBytes({});
  Require(start->m_meetingItem && tour.api.EmitRequest(start), "no meeting could be started");
  Require(tour.module.TickUntil([&] { return !told.empty(); }), "no reply to a meeting's start");
  printf("started  %s\n", told.c_str());
}

void AskForHuddle(Tour& tour) {
  std::string told;
  using Huddle = NV_webservice::Callbackable2<qHuddleExistsRequestEntity>;
  const auto huddle = std::make_shared<Huddle>([&](auto& r) {
    told = !r.m_success ? "nobody knows" : r.m_exists ? "exists" : "doesn't exist";
  });
  huddle->m_qak = "example-session";
  huddle->m_spotId = "blue";
  Require(tour.api.GetBizServicePT().HuddleExists(huddle), "the question for a huddle was refused");
  Require(tour.module.TickUntil([&] { return !told.empty(); }), "no reply about a huddle");
  printf("huddle   %s %s\n", huddle->m_spotId.c_str(), told.c_str());
}

}  // namespace

void ShowCalls(Tour& tour) {
  if (tour.service.empty()) return;
  StartMeeting(tour);
  AskForHuddle(tour);
}
