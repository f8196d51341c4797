#include <cstdio>

#include "host/tour.h"
#include "web_service_sink.h"

namespace {

struct MeetingSink : INVWebServiceSink {
  void OnScheduleMeetingDone(const Welm::CStringT&, int32_t,
                             const ScheduleMeetingResult_s* result) override {
    if (result) scheduled = result->item;
    isDone = true;
  }
  MeetingItemPtr scheduled;
  bool isDone = false;
};

}  // namespace

/// One process schedules a meeting, and another one gets what it needs to start it.
void ShowMeetings(Tour& tour) {
  if (tour.service.empty()) return;
  MeetingSink sink;
  Welm::CStringT id, text;
  const auto meeting = tour.api.CreateMeetingItemFromBytes("");
  meeting->SetTopic("Plans for spring");
  tour.api.AddSink(&sink);
  const bool isAnswered = tour.api.ScheduleMeeting(meeting.get(), "Europe/Paris", id) &&
                          tour.module.TickUntil([&] { return sink.isDone; });
  tour.api.RemoveSink(&sink);
  Require(isAnswered && sink.scheduled, "no meeting was scheduled");

  const auto here = tour.api.CreateLaunchConfParameter();
  const auto there = tour.api.CreateLaunchConfParameter();
  here->SetMeetingItem(sink.scheduled);
  const bool hasArrived = here->SerializeToCompressedBase64(text) &&
                          there->ParseFromCompressedBase64(text) && there->GetMeetingItem();
  Require(hasArrived, "the launch parameters were lost");
  printf("\"%s\" is scheduled, and its launch parameters have arrived in %zu characters\n",
         there->GetMeetingItem()->GetTopic().c_str(), text.size());
}
