// The chat area between a host that has a token and a secret, and replies that a test words.
#pragma once

#include <gmock/gmock.h>
#include <response.pb.h>

#include "areas/chat/chat_api.h"
#include "chat/chat_requests.h"
#include "chat/contact_requests.h"
#include "chat/gif_requests.h"
#include "tests/support/started_host.h"
#include "tests/support/test_clock.h"

using namespace NV_webservice;
using testing::ElementsAre;
using testing::IsEmpty;

struct ChatSink : IXmppMicroServiceSink {
  void GetXmsToken(Secret& t) override { t = token; }
  void GetXmsSecret(Secret& s) override { s = secret; }
  bool RenewXmsToken(Text& id) override {
    id = "renewal";
    ++tokenRenewals;
    return canRenew;
  }
  bool RenewXmsSecret(const BaseRequest&, Text& id) override {
    id = "renewal";
    ++secretRenewals;
    return canRenew;
  }
  void OnMeetingChatUnauthorized() override { ++unauthorized; }

  std::string token = "tok", secret = "s3cret";
  bool canRenew = true;
  int tokenRenewals = 0, secretRenewals = 0, unauthorized = 0;
};

class Chats : public StartedHost {
 protected:
  Chats() {
    chat.SetXmppMicroServiceSink(&sink);
    SignIn("xms.example");
    ServerDomainInfo domains;
    domains.ucsDomain = "ucs.example";
    core.context.SetDomainRecord(0, domains);
    core.user.keyService.url = "kms.example/";
  }

  void SignIn(const std::string& server) {
    com::norvane::webapp::proto::Response reply;
    core.user.microServiceEndpoint = server;
    reply.mutable_profile()->mutable_messengeroptions()->set_giphy_server_domain("g.example");
    for (HubService* service : core.services) service->ServerSettings(reply, false);
  }

  /// As if it had been sent and answered. Status 0: there was no connection.
  int32_t Read(BaseRequest& typed, const std::string& body, int status = 200) {
    httprequest::CHttpRequest request(888, "https://web.example/", 0);
    request.m_preparedAt = std::chrono::steady_clock::now();
    request.SetReply({.status = status, .body = body});
    Reply reply(request, status == 0);
    core.typedRequests.Read(typed, reply);
    return typed.m_result;
  }

  TestClock clock{Welm::Time::FromTimeT(1700000000)};
  ChatSink sink;
  HubCore core;
  ChatServices chat{core};
};
