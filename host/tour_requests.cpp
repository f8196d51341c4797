#include <qurobase-web-service.pb.h>

#include <cstdio>
#include <sstream>

#include "catalogue/meeting.h"
#include "core/hub_core.h"
#include "crypto/encodings.h"
#include "host/tour.h"
#include "requests/draft.h"

namespace {

/// The lines up to the first empty one.
void PrintHeaders(const char* title, const std::string& received) {
  printf("%s\n", title);
  std::istringstream lines(received);
  for (std::string line; std::getline(lines, line) && !line.empty();) {
    printf("  %s\n", line.c_str());
  }
}

/// It leaves exactly as it is given here.
void SendRawRequest(Tour& tour) {
  const Welm::CStringT header = "X-Example: 1";
  Welm::CStringT reply;
  const int isSent = tour.api.SendRawRequestSync(tour.service + "/echo", &header, 1, "", reply);
  Require(isSent, "no reply to a raw request");
  PrintHeaders("a raw request, as the service received it", reply);
}

/// It tells the service who asks.
void SendOwnRequest(Tour& tour) {
  HubCore core;  // what the areas of the module write their requests with
  core.session.SetMemo(kWebSessionMemo, "example-session");
  const RequestPtr request =
      Post(core.context, tour.service, "echo").Param("name", "value").Finish();
  Require(request && request->PerformSync(), "no reply to a request of the module's own");
  PrintHeaders("a request of the module's own", request->GetResponseData());
}

struct ReplySink : INVWebServiceSink {
  void OnModuleReply(const Welm::CStringT& text) override {
    std::string bytes;
    crypto::FromBase64(text, bytes);
    response.ParseFromString(bytes);
  }
  qurobase_web_service::Response response;
};

/// The host words it, and the module sends it.
void SendWordedRequest(Tour& tour) {
  qurobase_web_service::Request request;
  request.mutable_http_request()->set_id("example");
  request.mutable_http_request()->set_method("GET");
  request.mutable_http_request()->set_url(tour.service + "/echo");

  ReplySink sink;
  tour.api.AddSink(&sink);
  const bool isAnswered = tour.api.HandleQBRequest(crypto::ToBase64(request.SerializeAsString())) &&
                          tour.module.TickUntil([&] { return sink.response.has_http_response(); });
  tour.api.RemoveSink(&sink);

  Require(isAnswered, "no reply to a request that the host has worded");
  const auto& reply = sink.response.http_response();
  Require(reply.error().empty(), reply.error());
  PrintHeaders("the reply to a request that the host has worded",
               std::to_string(reply.status_code()) + "\n" + reply.body());
}

struct Invitees : ConfInviteesRequest {
  void OnRequestDone() override { isDone = true; }
  bool isDone = false;
};

/// The host fills a record, and finds the answer in the same record.
void SendRecord(Tour& tour) {
  Invitees request;
  request.m_meetingNumber = "123";
  Require(tour.api.SendTypedRequest(&request, 1), "the request for invitees was refused");
  Require(tour.module.TickUntil([&] { return request.isDone; }), "no reply about invitees");
  std::string names;
  for (const MeetingInviteeItem& invitee : request.m_invitees) names += " " + invitee.displayName;
  Require(request.m_result == 0 && !names.empty(), "no invitees");
  printf("invitees of meeting %s, result %d:%s\n", request.m_meetingNumber.c_str(),
         request.m_result, names.c_str());
}

}  // namespace

void ShowRequests(Tour& tour) {
  if (tour.service.empty()) return;
  SendRecord(tour);
  SendRawRequest(tour);
  SendOwnRequest(tour);
  SendWordedRequest(tour);
}
