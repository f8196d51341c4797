// Sends the records of business calls to a scripted service.
#pragma once

#include "areas/calls/calls.h"
#include "callbackable_entity.h"
#include "qNet/url_request_client.h"
#include "requests/http_call.h"
#include "tests/support/road.h"
#include "tests/support/web_service.h"

class BusinessCalls : public Road {
 protected:
  BusinessCalls() {
    ServeCalls(core);
    ServeHttpCalls(core);
    core.context.SetWebServer(web.Url());
  }

  /// 0: nothing was sent. `check` sees the record that comes back.
  template <class Record>
  int32_t Emit(const std::function<void(Record&)>& fill,
               const std::function<void(Record&)>& check = {}) {
    auto call = std::make_shared<NV_webservice::Callbackable2<Record>>([this, check](Record& r) {
      ++ends;
      if (check) check(r);
    });
    fill(*call);
    return core.hostClient->SendRequestEntity(call);
  }
  /// Waits for its end.
  template <class Record>
  void Send(const std::function<void(Record&)>& fill,
            const std::function<void(Record&)>& check = {}) {
    const int before = ends;
    ASSERT_TRUE(Emit(fill, check));
    TickUntil([&] { return ends > before; });
  }

  std::string Last() const { return Arrived(web.Requests().back()); }

  WebService web;
  int ends = 0;
};
