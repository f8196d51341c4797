// What the host hears of a call: the result, and whether something was wrong.
#include "requests/classic_call.h"

#include <gmock/gmock.h>
#include <response.pb.h>

#include "tests/support/recording_host.h"
#include "tests/support/started_host.h"

namespace {

using com::norvane::webapp::proto::Response;
using NV_webservice::httprequest::CHttpRequest;
using testing::ElementsAre;

constexpr ClassicRow kCalls[] = {
    {79, "revoke", kUsual,
     [](const ClassicReply& r) {
       r.hub.sinks.Notify(&INVWebServiceSink::OnServerDomainInfo, r.code, ServerDomainInfo());
     }},
};

struct Host : RecordingHost {
  void OnServerDomainInfo(int32_t code, const ServerDomainInfo&) override { Note("Done", code); }
  void OnRequestIssue(const Welm::CStringT&, int32_t issue, uint32_t detail) override {
    Note("Issue", issue, detail);
  }
};

struct ClassicCalls : StartedHost {
  ClassicCalls() {
    core.sinks.Add(&host);
    AddCalls(core, kCalls);
  }
  std::vector<std::string> Answer(int status, const std::string& body) {
    CHttpRequest request(79, "https://web.example/", NV_webservice::httprequest::kPost);
    NV_webservice::httprequest::HttpReply reply;
    reply.status = status;
    reply.body = body;
    request.SetReply(reply);
    EXPECT_TRUE(core.completions.Call(request, status == 0));
    return host.TakeNotes();
  }
  Host host;
  HubCore core;
};

TEST_F(ClassicCalls, TellTheSinksInTheOrderOfTheirConduct) {
  Response refusal;
  refusal.set_result(3001);
  const std::string refused = refusal.SerializeAsString();
  refusal.set_result(0);
  EXPECT_THAT(Answer(200, refusal.SerializeAsString()), ElementsAre("Done(0)"));
  EXPECT_THAT(Answer(200, refused), ElementsAre("Issue(4, 3001)", "Done(3001)"));
  EXPECT_THAT(Answer(404, ""), ElementsAre("Done(100000404)", "Issue(4, 404)"));
  EXPECT_THAT(Answer(200, "<html>"), ElementsAre("Done(100)", "Issue(5, 200)"));
  EXPECT_THAT(Answer(0, ""), ElementsAre("Issue(3, 100000000)", "Done(5003)"));
}

}  // namespace
