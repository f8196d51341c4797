#include <algorithm>
#include <cstdio>

#include "host/tour.h"

namespace {

struct CallSync : NV_webservice::PBXSyncCallLogRequest {
  void OnRequestDone() override { isDone = true; }
  bool isDone = false;
};

struct KeyListener : IPBXWebServiceListener {
  void OnNotify(const SessionTokenSet_s&) override { ++renewals; }
  int renewals = 0;
};

bool IsMissed(const std::unique_ptr<CloudPBXCallHistoryItem>& call) {
  return call->result.value == "Missed";
}

}  // namespace

/// The host's key has expired, of which it notices nothing.
void ShowPhone(Tour& tour) {
  if (tour.service.empty()) return;
  PBXWebServiceAPI& phone = tour.api.GetPBXWebService();
  UserRecord_s user;
  user.webToken = "example-token";
  tour.api.SetWebSessionID("expired-session", &user, {});
  phone.UpdatePbxDomain(tour.service);
  phone.UpdateToken("expired-phone-key");
  KeyListener keys;
  phone.AddListener(&keys);

  CallSync sync;
  const bool isSent = phone.ProcessPBXBaseRequest(&sync, 1).result == RequestOutputBase::kSent;
  const bool isAnswered = isSent && tour.module.TickUntil([&] { return sync.isDone; });
  phone.RemoveListener(&keys);
  if (!isAnswered) phone.CancelWaitingRequest(sync.m_requestId);
  Require(isAnswered && sync.m_result == 0, "no reply to a sync of calls");

  const auto missed = std::ranges::count_if(sync.syncResponse.callHistoryItems, IsMissed);
  printf("phone    %d missed calls, key renewed %s\n", int(missed),
         keys.renewals == 1 ? "once" : "more than once");
  Welm::CStringT id;
  tour.api.Logout("", id);
}
