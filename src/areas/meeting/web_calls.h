// How the calls of this area begin, and what their replies have in common.
#pragma once

#include <vector>

#include "model/reply_models.h"
#include "requests/classic_call.h"
#include "requests/draft.h"
#include "requests/shared_parts.h"

namespace com::norvane::webapp::proto {
class MeetingListProto;
}

/// A kind of meeting.
constexpr int32_t kRecurring = 3;

/// To the server that is responsible for calls of that type.
Draft ToWeb(HubCore& hub, int32_t type, std::string_view path);
/// The meeting is the body, so everything else stands in the address.
Draft& AddMeeting(Draft& draft, quro_data::INVMeetingItem& item, const Welm::CStringT& timeZoneId);
/// Which one of a series is meant, if only one is.
Draft& AddOccurrence(Draft& draft, const quro_data::INVMeetingItem& item);

/// Proves that the request comes from a running meeting. Null stays null.
RequestPtr Sign(RequestPtr request, const IMKey& key);

std::vector<MeetingItemPtr> ReadItems(
    HubCore& hub, const com::norvane::webapp::proto::MeetingListProto& meetings);

/// For a call of whose reply the code and the meeting count.
template <auto operation>
void TellItem(const ClassicReply& r) {
  r.hub.sinks.Notify(operation, r.id, r.code, MakeItem(r.hub, r.message));
}

/// For the few notices that depend on more than a row can say.
void TellIssue(const ClassicReply& reply, INVWebServiceSink::RequestIssue issue);
