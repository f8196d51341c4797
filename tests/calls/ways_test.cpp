// The ways on which a meeting's start looks for its server, in a company with a proxy.
#include <gmock/gmock.h>
#include <response.pb.h>

#include "calls/meetings.h"
#include "calls/poll_answers.h"
#include "httprequest/http_request.h"
#include "model/meeting_item.h"
#include "tests/calls/business_call.h"
#include "tests/support/company_proxy.h"
#include "tests/support/desktop_proxies.h"
#include "tests/support/test_clock.h"

namespace {

using NV_webservice::httprequest::CHttpRequest;
using NV_webservice::httprequest::ConnectionPolicy;

/// These settings are there before the client starts.
struct Company {
  Company() {
    desktop.SetMode("manual");
    desktop.SetServer("http", "127.0.0.1", proxy.Port());
    desktop.SetServer("https", "127.0.0.1", proxy.Port());
    desktop.SetIgnoredHost("nowhere.example");
  }
  CompanyProxy proxy{false};
  DesktopProxies desktop;
};

struct MeetingStart : qStartInstanceMeetingRequestEntity {
  explicit MeetingStart(std::vector<bool>& directly) : directly(directly) {}
  std::shared_ptr<CallbackableEntity> Clone() const override {
    return std::make_shared<MeetingStart>(*this);
  }
  void Invoke(CHttpRequest* request) override {
    EXPECT_EQ(m_resultCode, 0);
    ASSERT_TRUE(request);
    directly.push_back(request->GetConnectionPolicy().proxyMode == ConnectionPolicy::NoProxy);
  }
  std::vector<bool>& directly;
};

struct Ways : Company, BusinessCalls {
  /// Whether the direct way has won; once for each result.
  std::vector<bool> StartMeetingAt(const std::string& host) {
    const TestClock clock(Welm::Time::Now());  // no way is given up because the machine is busy
    com::norvane::webapp::proto::Response reply;
    reply.set_result(0);
    reply.mutable_meeting()->set_topic("Plans");
    web.On("/conf/i", {.body = reply.SerializeAsString()});
    core.context.SetWebServer("https://" + host + ":" + std::to_string(web.Port()));
    std::vector<bool> directly;
    const auto start = std::make_shared<MeetingStart>(directly);
    start->m_meetingItem = std::make_shared<CNVMeetingItem>();
    start->m_meetingItem->SetAgenda(std::string(100'000, 'x'));
    EXPECT_TRUE(core.hostClient->SendRequestEntity(start));
    TickUntil([&] { return !directly.empty(); });
    proxy.WakeUp();
    for (int i = 0; i < 100; ++i) Tick();
    EXPECT_EQ(web.Requests().size(), 1);
    EXPECT_GT(web.Requests().at(0).body.size(), 100'000);
    return directly;
  }
};

TEST_F(Ways, LeadThroughTheProxyWhenTheDirectOneIsBlocked) {
  EXPECT_THAT(StartMeetingAt("web.example"), testing::ElementsAre(false));
}

TEST_F(Ways, AreDirectWhenBothAreOpen) {
  proxy.FallAsleep();  // the quicker way wins, and on a busy machine that might be the proxy's
  EXPECT_THAT(StartMeetingAt("127.0.0.1"), testing::ElementsAre(true));
}

/// Calls of all kinds at once. Some are cancelled, some sent again, and the module ends while the
/// last ones are due.
TEST_F(BusinessCalls, MayEndInAnyWay) {
  constexpr int kCalls = 200;
  Welm::SetDeploymentForTesting(R"({"domains": {"service": ["127.0.0.1"]}})");
  core.session.SetMemo(kWebSessionMemo, "old");
  core.EmitRequestToRefreshSessionID = [&] {
    core.session.SetMemo(kWebSessionMemo, "new");
    return true;
  };
  com::norvane::webapp::proto::Response expired;
  expired.set_result(201);
  web.InTurn("/conf/i", {{.body = expired.SerializeAsString(), .delay_ms = 5}, {.delay_ms = 5}});
  web.On("", {.body = "{}", .delay_ms = 5});
  std::vector<bool> directly;
  const auto send = [&](int i) {
    const Welm::CStringT tag = i % 5 ? "kept" : "cancelled";
    if (i % 3 == 0) {
      return Emit<qStartInstanceMeetingRequestEntity>([&](auto& r) {
        r.m_meetingItem = std::make_shared<CNVMeetingItem>();
        r.m_tag = tag;
      });
    }
    if (i % 3 == 1) {
      return Emit<qJoinExistedMeetingRequestEntity>(
          [&](auto& r) { r.m_meetingNumber = i, r.m_tag = tag; });
    }
    return Emit<qAssignBOBasedOnPollingRequestEntity>([&](auto& r) {
      r.m_firstId = r.m_secondId = "1";
      r.m_tag = tag;
    });
  };
  for (int i = 0; i < kCalls; ++i) ASSERT_TRUE(send(i));
  Tick();
  core.hostClient->CancelRequestsByTag("cancelled");
  TickUntil([&] { return ends >= kCalls / 5 * 4; });
  for (int i = 0; i < kCalls; ++i) ASSERT_TRUE(send(i));
  for (int i = 0; i < 5; ++i) Tick();
}

}  // namespace
