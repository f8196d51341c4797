#include "areas/meeting/web_calls.h"

#include <response.pb.h>

#include <algorithm>

#include "model/factory.h"
#include "model/meeting_item.h"

using namespace com::norvane::webapp::proto;

namespace {

/// What concerns running meetings goes where they are joined.
constexpr int32_t kOfRunningMeetings[] = {103, 155, 159, 160, 167, 168, 512, 513, 514};
constexpr int32_t kJoining = 6;

int32_t KindOfServer(int32_t type) {
  return std::ranges::find(kOfRunningMeetings, type) == std::end(kOfRunningMeetings) ? type
                                                                                     : kJoining;
}

}  // namespace

Draft ToWeb(HubCore& hub, int32_t type, std::string_view path) {
  return Post(hub.context, hub.context.GetWebServerURL(KindOfServer(type)), path, type);
}

Draft& AddMeeting(Draft& draft, quro_data::INVMeetingItem& item, const Welm::CStringT& timeZoneId) {
  std::string bytes;
  const bool isOurs = SerializeMeetingItem(&item, bytes);
  return draft.RefuseIf(!isOurs)
      .VersionQuery()
      .Query("tz", Escaped(timeZoneId))
      .Body(bytes, NV_webservice::httprequest::kProtobuf)
      .HeaderIfSet("QM-SRC", item.GetRequestSource())
      .Common({.language = item.GetRequestContextString()});
}

Draft& AddOccurrence(Draft& draft, const quro_data::INVMeetingItem& item) {
  constexpr int32_t kOneOfSeries = 1;
  const int64_t occurrence = item.GetOccurrence().meetingOccurrenceField1;
  const bool isOne = item.GetMeetingField20() == kRecurring &&
                     item.GetMeetingField173() == kOneOfSeries && occurrence;
  if (isOne) draft.Query("responseToSingleOccurrence", "true").Query("occurrence", occurrence);
  return draft;
}

RequestPtr Sign(RequestPtr request, const IMKey& key) {
  if (request) AddIMKeyHeaders(*request, {}, key);
  return request;
}

std::vector<MeetingItemPtr> ReadItems(HubCore& hub, const MeetingListProto& meetings) {
  std::vector<MeetingItemPtr> items;
  for (const MeetingProto& meeting : meetings.meetings()) items.push_back(ReadItem(hub, meeting));
  return items;
}

void TellIssue(const ClassicReply& r, INVWebServiceSink::RequestIssue issue) {
  r.hub.sinks.Notify(&INVWebServiceSink::OnRequestIssue, r.request.GetURL(), issue, r.code);
}
