#include "catalogue/meeting.h"

#include <response.pb.h>

#include "areas/catalogue/catalogue.h"
#include "requests/draft.h"
#include "requests/typed_row.h"

namespace {

using com::norvane::webapp::proto::Response;

RequestPtr CreateConfInviteesRequest(CNVWebServiceContext& context, ConfInviteesRequest& r) {
  return Post(context, context.GetWebServerURL(), "conf/invitees")
      .Param("mn", r.m_meetingNumber)
      .Param("tk", r.m_token)
      .Param("occurrenceTime", r.m_occurrenceTime)
      .Param("meetingMasterEventId", r.m_meetingMasterEventId)
      .Version()
      .Finish();
}

void ReadInvitees(ConfInviteesRequest& r, const Response& reply) {
  constexpr int32_t kLastKind = 3;
  for (const auto& invitee : reply.invitees().invitees()) {
    const int32_t kind = invitee.inviteetype();
    r.m_invitees.push_back({.m_kind = kind >= 0 && kind <= kLastKind ? kind : 0,
                            .m_displayName = invitee.displayname(),
                            .m_picUrl = invitee.picurl(),
                            .m_userId = invitee.userid(),
                            .m_flag = invitee.inviteeflag(),
                            .m_email = invitee.email()});
  }
}

RequestPtr CreateConfSubscribeRequest(CNVWebServiceContext& context, ConfSubscribeRequest& r) {
  return Post(context, context.GetWebServerURL(), "conf/subscribe")
      .Param("mn", r.m_meetingNumber)
      .Param("occurrenceTime", r.m_occurrenceTime)
      .Param("meetingMasterEventId", r.m_meetingMasterEventId)
      .Version()
      .Finish();
}

constexpr TypedRow kRows[] = {
    Row<CreateConfInviteesRequest>(110, FromMessage<ReadInvitees>),
    Row<CreateConfSubscribeRequest>(111),
};

}  // namespace

const std::span<const TypedRow> g_meetingRequests = kRows;
