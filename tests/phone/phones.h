// The phone between a host that counts what it hears and a scripted phone server.
#pragma once

#include <gmock/gmock.h>
#include <pbx.pb.h>

#include "areas/phone/phone_api.h"
#include "areas/phone/requests/phone_row.h"
#include "qWebService/request_client_side.h"
#include "tests/support/recording_host.h"
#include "tests/support/started_host.h"
#include "tests/support/test_clock.h"
#include "tests/support/web_service.h"

using com::norvane::pbx::proto::ResponseEx;
using namespace NV_webservice;
using testing::ElementsAre;
using testing::IsEmpty;
using Outcome = RequestOutputBase;

/// A request that counts how often its owner is told.
template <class Request>
struct Told : Request {
  using Request::Request;
  void OnRequestDone() override { ++done; }
  int done = 0;
};

inline ScriptedReply PhoneReply(const ResponseEx& message) {
  return {.body = message.SerializeAsString()};
}
inline ScriptedReply PhoneResult(int32_t code) {
  ResponseEx message;
  message.set_result(code);
  return PhoneReply(message);
}

struct PhoneListener : IPBXWebServiceListener, RecordingHost {
  using Text = Welm::CStringT;

  void OnNotify(const SessionTokenSet_s& keys) override { Note("OnNotify", keys.qak.Reveal()); }
  void OnDownloadFileResult(const Text&, const Text& path, int32_t code, int32_t error) override {
    Note("OnDownloadFileResult", path.substr(path.rfind('/') + 1), code, error);
  }
  void OnPlayFileURLResult(const Text&, const Text& url, int32_t code) override {
    Note("OnPlayFileURLResult", url, code);
  }
};

class Phones : public StartedHost {
 protected:
  Phones() {
    core.services = {&side, &core.session, &phone};
    core.EmitRequestToRefreshSessionID = [this] { return ++renewals > 0; };
    core.session.SetMemo(kWebSessionMemo, "s1");
    for (HubService* service : core.services) service->AfterInit();
    phone.UpdatePbxDomain(web.Url());
    phone.UpdateToken("T1");
    phone.AddListener(&listener);
    web.On("", PhoneResult(0));
  }
  ~Phones() override {
    for (HubService* service : core.services) service->BeforeTerm();
  }

  bool TickUntil(const std::function<bool()>& holds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!holds()) {
      if (std::chrono::steady_clock::now() > end) return false;
      Tick();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
  }
  void Tick() {
    for (HubService* service : core.services) service->OnIdle(Welm::Time::Now());
  }

  /// The reply to the request for another session id.
  void Renew(const std::string& session, const std::string& key) {
    SessionTokenSet_s keys;
    keys.qak = session;
    phone.KeysRenewed(keys, key);
    core.session.SetMemo(kWebSessionMemo, session);
    core.session.GetMemo(kWebSessionMemo).m_refreshRunning = 0;
    core.session.GetMemo(kWebSessionMemo).m_lastRefreshAttempt = {};
  }

  int32_t Send(PBXWebRequestBase& request) {
    return phone.ProcessPBXBaseRequest(&request, 1).result;
  }

  WebService web;
  PhoneListener listener;
  HubCore core;
  RequestClientSide side{core};
  PhoneApi api{core};
  PBXWebService& phone = api.GetPBXWebService();
  int renewals = 0;
};
