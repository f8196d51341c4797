// The road of typed requests: who writes them, and what becomes of their replies.
#include <response.pb.h>

#include "areas/catalogue/catalogue.h"
#include "catalogue/join.h"
#include "catalogue/meeting.h"
#include "qWebService/request_client_side.h"
#include "requests/typed_row.h"
#include "serialize/message_buffer.h"
#include "tests/support/started_host.h"
#include "tests/support/web_service.h"

namespace {

using com::norvane::webapp::proto::Response;
using NV_webservice::httprequest::CHttpRequest;

template <class Request>
struct Told : Request {
  void OnRequestDone() override { ++done; }
  int done = 0;
};

struct Phone : TypedRequestService {
  RequestPtr BuildRequest(BaseRequest&) override {
    return std::make_unique<CHttpRequest>(888, "https://phone.example/", 0);
  }
  void ReadReply(BaseRequest& typed, Reply& reply) override { typed.m_result = reply.Status() + 1; }
};

struct TypedRequestsTest : StartedHost {
  TypedRequestsTest() {
    core.context.SetWebServer("https://web.example");
    AddCatalogue(core.typedRequests);
    core.typedRequests.Add(6000, 7000, phone);
  }
  /// Status 0: there was no connection.
  void Answer(BaseRequest& typed, int status, const std::string& body) {
    const RequestPtr request = core.typedRequests.Build(typed);
    ASSERT_NE(request, nullptr);
    NV_webservice::httprequest::HttpReply answer;
    answer.status = status;
    answer.body = body;
    request->SetReply(answer);
    Reply reply(*request, status == 0);
    core.typedRequests.Read(typed, reply);
  }
  static std::string Bytes(const Response& message) {
    std::string bytes;
    SerializeProtoToBuffer(message, bytes);
    return bytes;
  }
  HubCore core;
  Phone phone;
};

TEST_F(TypedRequestsTest, AreFoundByIdOrRange) {
  for (const auto& [id, isKnown] : std::map<int, bool>{
           {110, false}, {5999, false}, {6000, true}, {6500, true}, {7000, true}, {7001, false}}) {
    BaseRequest typed(id);
    EXPECT_EQ(core.typedRequests.Build(typed) != nullptr, isKnown) << id;
  }
  ConfInviteesRequest invitees;
  const RequestPtr request = core.typedRequests.Build(invitees);
  ASSERT_NE(request, nullptr);
  EXPECT_EQ(request->GetURL(), "https://web.example/conf/invitees");
  EXPECT_EQ(request->GetTypedRequestId(), 110);
}

TEST_F(TypedRequestsTest, GetTheResultOfTheServer) {
  Response good;
  good.set_result(0);
  good.mutable_invitees()->add_invitees()->set_displayname("Ann");
  Told<ConfInviteesRequest> r;
  Answer(r, 200, Bytes(good));
  EXPECT_EQ(r.m_result, 0);
  ASSERT_EQ(r.m_invitees.size(), 1u);
  EXPECT_EQ(r.m_invitees[0].displayName, "Ann");

  good.set_result(3001);
  Answer(r, 200, Bytes(good));
  EXPECT_EQ(r.m_result, 3001);
  Answer(r, 200, "<html>");
  EXPECT_EQ(r.m_result, 100);
  Answer(r, 404, "");
  EXPECT_EQ(r.m_result, 100000404);
  EXPECT_EQ(r.m_invitees.size(), 1u);
}

TEST_F(TypedRequestsTest, ReadJsonByTheRulesOfTheirRows) {
  Told<LobbyRefreshTokenRequest> r;
  r.m_baseUrl = "https://lobby.example";
  Answer(r, 500, R"({"lobbyWindowToken":"t","refreshTime":5})");
  EXPECT_EQ(r.m_result, 0);
  EXPECT_EQ(r.m_newWindowToken.Reveal(), "t");
  EXPECT_EQ(r.m_refreshTime, 5);
  Answer(r, 200, "{}");
  EXPECT_EQ(r.m_result, 5002);
  Answer(r, 404, "");
  EXPECT_EQ(r.m_result, 404);
  Answer(r, 0, "");
  EXPECT_EQ(r.m_result, 5003);
}

TEST_F(TypedRequestsTest, GoOutAndComeBack) {
  WebService web;
  web.On("/conf/invitees", ScriptedReply{.status = 500});
  RequestClientSide side(core);
  core.context.SetWebServer(web.Url());
  side.AfterInit();
  Told<ConfInviteesRequest> r;
  r.m_meetingNumber = "123";
  ASSERT_EQ(core.client->SendTypedRequest(&r, 0), 1);
  for (int i = 0; i < 60'000 && !r.done; ++i) {
    side.OnIdle(Welm::Time::Now());
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  EXPECT_EQ(r.done, 1);
  EXPECT_EQ(r.m_result, 100000500);
  ASSERT_EQ(web.Requests().size(), 1u);
  EXPECT_EQ(web.Requests()[0].Field("mn"), "123");
  side.BeforeTerm();
}

}  // namespace
