// uses: qWebService
// What the road of typed requests costs: building, reading and completing one, beside the same
// lines written out by hand.
#include <response.pb.h>

#include <cstdio>

#include "areas/catalogue/catalogue.h"
#include "bench/pairs.h"
#include "catalogue/meeting.h"
#include "core/hub_core.h"
#include "platform/host.h"
#include "records/catalogue_proto.h"
#include "requests/draft.h"
#include "serialize/record.h"

namespace {

using com::norvane::webapp::proto::Response;

void Answer(CNVWebServiceContext::CHttpRequest& request, const std::string& body) {
  NV_webservice::httprequest::HttpReply reply;
  reply.status = 200;
  reply.body = body;
  request.SetReply(std::move(reply));
}

void OnTheRoad(HubCore& core, const std::string& body) {
  ConfInviteesRequest typed;
  typed.m_meetingNumber = "123";
  const RequestPtr request = core.typedRequests.Build(typed);
  Answer(*request, body);
  Reply reply(*request, false);
  core.typedRequests.Read(typed, reply);
}

void ByHand(HubCore& core, const std::string& body) {
  ConfInviteesRequest typed;
  typed.m_meetingNumber = "123";
  const RequestPtr request = Post(core.context, core.context.GetWebServerURL(), "conf/invitees")
                                 .Param("mn", typed.m_meetingNumber)
                                 .Param("tk", typed.m_token)
                                 .Param("occurrenceTime", typed.m_occurrenceTime)
                                 .Param("meetingMasterEventId", typed.m_meetingMasterEventId)
                                 .Version()
                                 .Finish();
  Answer(*request, body);
  Response message;
  message.ParseFromArray(request->GetResponseData(), int(request->GetResponseDataSize()));
  typed.m_result = message.result();
  if (typed.m_result == 0) Append(message.invitees().invitees(), typed.m_invitees);
  typed.OnRequestDone();
}

}  // namespace

int main() {
  constexpr int kRounds = 15, kRequests = 10'000;
  Welm::StartHost({.clientVersion = "1.0.0"});
  HubCore core;
  core.context.SetWebServer("https://web.example");
  AddCatalogue(core.typedRequests);
  Response reply;
  reply.set_result(0);
  for (int i = 0; i < 5; ++i) reply.mutable_invitees()->add_invitees()->set_displayname("Ann");
  const std::string body = reply.SerializeAsString();

  const auto repeat = [&](auto work) {
    return [&core, &body, work] {
      for (int i = 0; i < kRequests; ++i) work(core, body);
    };
  };
  printf("the road takes %.2f of the time of the same lines by hand (limit 1.1)\n",
         MedianRatio(kRounds, repeat(OnTheRoad), repeat(ByHand)));
}
