// Sends calls of the business services to a scripted one, and shows what arrives and what the
// record holds afterwards.
#pragma once

#include "areas/biz/services.h"
#include "requests/http_call.h"
#include "tests/support/joined.h"
#include "tests/support/road.h"
#include "tests/support/web_service.h"
#include "web_service_host_app.h"

/// Some values, separated by commas.
template <class... Values>
std::string Shown(const Values&... values) {
  return Joined(",", values...);
}

class BizCalls : public Road {
 protected:
  struct Case {
    BizOperation operation;
    std::shared_ptr<NV_webservice::CallbackableEntity> record;
    std::string arrives;  // empty: nothing is sent
    std::string reply;
    std::function<std::string()> show;
    std::string holds;
  };

  BizCalls() : services(core) {
    ServeHttpCalls(core);
    core.context.SetWebServer(web.Url());
    core.context.m_pAppInstance = &app;
  }
  ~BizCalls() override { core.context.m_pAppInstance = nullptr; }

  template <class Record>
  Case When(BizOperation operation, void (*fill)(Record& r, const Welm::CStringT& own),
            const std::string& arrives, const std::string& reply = {},
            std::string (*show)(const Record& r) = nullptr, const std::string& holds = {}) {
    auto record = std::make_shared<NV_webservice::Callbackable2<Record>>([this](auto&) { ++ends; });
    fill(*record, web.Url());
    return {operation,
            record,
            arrives,
            reply,
            [record, show] { return show ? show(*record) : std::string(); },
            holds};
  }

  void Expect(const std::vector<Case>& cases) {
    for (const Case& c : cases) {
      SCOPED_TRACE("operation " + std::to_string(int(c.operation)) + " " + c.arrives);
      web.On("", {.headers = {"X-QM-TrackingID: t9"}, .body = c.reply});
      const size_t before = web.Requests().size();
      const int endsBefore = ends;
      const bool isSent = services.GetBizServicePT().Send(c.operation, c.record);
      EXPECT_EQ(isSent, !c.arrives.empty());
      if (!isSent) continue;
      TickUntil([&] { return ends > endsBefore; });
      ASSERT_EQ(web.Requests().size(), before + 1);
      EXPECT_EQ(Arrived(web.Requests().back()), c.arrives);
      EXPECT_EQ(c.show(), c.holds);
    }
  }

  WebService web;
  INVWebServiceHostApp app;
  BizServices services;
  int ends = 0;
};
