#include "areas/phone/phone_service.h"

#include <pbx.pb.h>

#include <algorithm>
#include <ranges>

#include "areas/phone/ip_info.h"
#include "areas/phone/requests/phone_row.h"
#include "core/hub_core.h"
#include "platform/host.h"
#include "platform/log.h"
#include "platform/perf.h"
#include "qNet/url_request_client.h"
#include "serialize/message_buffer.h"

using NV_webservice::FindPhoneRow;
using NV_webservice::PhoneRow;
using NV_webservice::ResponseEx;
using Outcome = RequestOutputBase;

namespace {

constexpr int32_t kFirstKind = 6000, kLastKind = 7000;
constexpr int32_t kCancelled = -1, kTransferFailed = 5003;

/// Why the client asks; the server counts the reasons.
Welm::CStringT InvokeReason(int32_t reason) {
  constexpr const char* kReasons[] = {"",
                                      "qpns",
                                      "network-resume",
                                      "network-change",
                                      "goto-foreground",
                                      "login",
                                      "login-retry",
                                      "sdk-refresh",
                                      "register-403",
                                      "everyday",
                                      "after-clear-vm",
                                      "after-qpns-threshold",
                                      "after-del-vm",
                                      "after-userinfo-ready",
                                      "manual",
                                      "panel-switch",
                                      "force-sync",
                                      "unlock-screen",
                                      "unblock",
                                      "after-public-ip-ready",
                                      "after-vdi-status"};
  return reason > 0 && reason < int32_t(std::size(kReasons)) ? kReasons[reason] : "";
}

void End(BaseRequest& request, int32_t code) {
  request.m_flags &= ~BaseRequest::kRequestParked;
  request.m_result = code;
  request.OnRequestDone();  // its owner may delete it here
}

}  // namespace

PBXWebService::PBXWebService(HubCore& hub)
    : PhoneFiles(hub), PhoneRecordTexts(hub.crypto), m_hub(hub) {
  hub.typedRequests.Add(kFirstKind, kLastKind, *this);
}

// From the host to the server.

RequestOutputBase PBXWebService::ProcessPBXBaseRequest(PBXWebRequestBase* request,
                                                       int32_t sendMode) {
  if (!request || !m_isRunning) return {.result = Outcome::kNotReady};
  const Text id = request->m_requestId;
  Welm::Log(Welm::LogLevel::Info,
            "[PBXWebService::ProcessPBXBaseRequest] req type : ", request->m_typedRequestId,
            ", reqid: ", id);
  if (m_hub.context.m_phoneKey.IsEmpty()) {
    Welm::Log(Welm::LogLevel::Error, "[PBXWebService::ProcessPBXBaseRequest] token is empty!!");
    return {.result = Outcome::kNoKey};
  }
  if (Find(id)) return {.result = Outcome::kIsRunning};
  request->sendMode = sendMode;
  if (request->IsFlowControlled()) {
    const int32_t outcome = MayLeave(*request);
    if (outcome != Outcome::kSent) return {.result = outcome};
  }

  const bool isFlowControlled = request->IsFlowControlled();
  const TrackerKey key{request->m_typedRequestId, request->GetTrackerKey()};
  Accept(*request, State::kSent);
  const bool isSent = request->sendDirect ? PerformNow(*request) : HandOver(*request, sendMode);
  if (!isSent) {
    Remove(id);
    Welm::Log(Welm::LogLevel::Error, "[PBXWebService::ProcessBaseRequest] ret false");
    return {.result = Outcome::kRefused};
  }
  return {id, Outcome::kSent, isFlowControlled ? GiveBackHeld(key) : Text()};
}

RequestTracker* PBXWebService::FindTracker(const PBXWebRequestBase& request) {
  const auto found = m_trackers.find({request.m_typedRequestId, request.GetTrackerKey()});
  return found == m_trackers.end() ? nullptr : &found->second;
}

int32_t PBXWebService::MayLeave(PBXWebRequestBase& request) {
  const Welm::Time now = Welm::Time::Now();
  RequestTracker* const tracker = FindTracker(request);
  if (!tracker) {
    const TrackerKey key{request.m_typedRequestId, request.GetTrackerKey()};
    m_trackers.try_emplace(key, request.GetTrackerConfig()).first->second.Record(now);
    return Outcome::kSent;
  }
  if (request.delayIfRecent && tracker->HadRecentReply(now)) return Hold(request);
  tracker->Record(now);
  const bool isRunning = std::ranges::any_of(m_accepted, [&](const Accepted& other) {
    return other.state == State::kSent && other.request->IsFlowControlled() &&
           request.IsSameRequest(*other.request);
  });
  if (isRunning) return Outcome::kIsRunning;
  switch (tracker->Process(now)) {
    case RequestTracker::Answer::kWait:
      return Hold(request);
    case RequestTracker::Answer::kRefused:
      return Outcome::kTooMany;
    case RequestTracker::Answer::kGo:
      break;
  }
  return Outcome::kSent;
}

int32_t PBXWebService::Hold(PBXWebRequestBase& request) {
  if (FindHeld({request.m_typedRequestId, request.GetTrackerKey()})) return Outcome::kOtherIsHeld;
  Accept(request, State::kHeld);
  return Outcome::kHeld;
}

PBXWebService::Accepted* PBXWebService::FindHeld(const TrackerKey& key) {
  const auto found = std::ranges::find_if(m_accepted, [&](const Accepted& accepted) {
    return accepted.state == State::kHeld && accepted.request->m_typedRequestId == key.first &&
           accepted.request->GetTrackerKey() == key.second;
  });
  return found == m_accepted.end() ? nullptr : &*found;
}

/// A later one has left in its place.
PBXWebService::Text PBXWebService::GiveBackHeld(const TrackerKey& key) {
  const Accepted* const held = FindHeld(key);
  if (!held) return {};
  const Text id = held->request->m_requestId;
  Remove(id);
  return id;
}

bool PBXWebService::HandOver(PBXWebRequestBase& request, int32_t sendMode) {
  if (!m_hub.client->SendTypedRequest(&request, sendMode)) return false;
  request.m_flags &= ~BaseRequest::kRequestParked;
  return true;
}

/// Its owner has been told when this returns.
bool PBXWebService::PerformNow(PBXWebRequestBase& request) {
  const RequestPtr http = m_hub.typedRequests.Build(request);
  if (!http) return false;
  const bool isAnswered = m_hub.client->PerformRequestSync(*http);
  Reply reply(*http, !isAnswered);
  m_hub.typedRequests.Complete(request, reply);
  return true;
}

RequestPtr PBXWebService::BuildRequest(BaseRequest& typed) {
  const auto* const request = dynamic_cast<const PBXWebRequestBase*>(&typed);
  const PhoneRow* const row = FindPhoneRow(typed.m_typedRequestId);
  if (!request || !row) {
    Welm::Log(Welm::LogLevel::Error,
              "[PBXRequestFactory::GetRequestForBaseRequest] request type not exist !!!");
    return nullptr;
  }
  CNVWebServiceContext& context = m_hub.context;
  const Text server = context.GetPBXWebServerURL();
  if (server.empty()) {
    Welm::Log(Welm::LogLevel::Error,
              "[PBXRequestFactory::GetRequestForBaseRequest] pbx domain is empty!!!");
    return nullptr;
  }
  Draft draft(context, row->method, server, NV_webservice::PhonePath(*row),
              NV_webservice::httprequest::kTypedRequest);
  if (!row->write(draft, *request)) return nullptr;
  RequestPtr http = draft.HeaderIfSet("invoke-reason", InvokeReason(request->invokeReason))
                        .Id(request->m_requestId)
                        .ReplyOfAnySize()
                        .NoCommonHeaders()
                        .Finish();
  if (!http) return nullptr;
  http->SetDelay(request->delayMs);
  context.AddPBXToken(*http, "Authorization");  // it leaves even when nobody can be named
  return http;
}

// And back.

void PBXWebService::ReadReply(BaseRequest& typed, Reply& reply) {
  constexpr int32_t kUnreadable = 100, kKeyExpired = 206;
  auto* const request = dynamic_cast<PBXWebRequestBase*>(&typed);
  if (!request) return;
  Remove(request->m_requestId);
  if (RequestTracker* const tracker = FindTracker(*request)) tracker->NoteReply(Welm::Time::Now());

  Text trackingId;
  reply.Request().GetResponseHeader("x-qm-trackingid", trackingId);
  Welm::Log(Welm::LogLevel::Info, "RequestDoneForBaseRequest",
            " request type: ", typed.m_typedRequestId, " ret code: ", reply.Status(),
            " quro errorcode: ", reply.Request().GetErrorCode(), " x-qm-trackingid: ", trackingId);
  request->statusCode = reply.Status();
  if (reply.HasFailed() || reply.Status() != 200) return;

  ResponseEx message;
  if (!ParseProtoFromBuffer(message, reply.Body())) {
    request->m_result = kUnreadable;
    return;
  }
  if (message.has_result()) request->m_result = message.result();
  if (message.has_errormessage()) request->errorMessage = message.errormessage();
  if (request->m_result == kKeyExpired) {
    if (!Park(*request, reply)) {
      Welm::Log(Welm::LogLevel::Error, "RequestDoneForBaseRequest",
                " PAK expired, Exceeded max retry times.",
                " Request Type: ", typed.m_typedRequestId, " Req id: ", request->m_requestId);
    }
    return;
  }
  const PhoneRow* const row = FindPhoneRow(typed.m_typedRequestId);
  if (row && row->read) row->read(*request, message);
}

/// False: it has been sent often enough, or there will be no other key.
bool PBXWebService::Park(PBXWebRequestBase& request, const Reply& reply) {
  constexpr int32_t kMostAttempts = 3;
  if (++request.retryCount >= kMostAttempts || !m_isRunning) return false;
  const Welm::CSensitiveStringT carried = reply.Request().GetSessionValue();
  if (!m_hub.session.UpdateWebSessionState(carried)) return false;
  request.m_flags |= BaseRequest::kRequestParked;
  Accept(request, State::kParked);
  return true;
}

// What waits.

void PBXWebService::SendWaiting(State state, const std::function<bool(const Accepted&)>& isDue) {
  const uint64_t last = m_lastNumber;
  for (;;) {
    const auto next = std::ranges::find_if(m_accepted, [&](const Accepted& accepted) {
      return accepted.state == state && accepted.number <= last && isDue(accepted);
    });
    if (next == m_accepted.end()) return;
    next->state = State::kSent;
    PBXWebRequestBase& request = *next->request;
    if (HandOver(request, 1)) continue;
    Welm::Log(Welm::LogLevel::Error, "[PBXWebService::ProcessWaittingRequest] Failed to process, ",
              "request type : ", request.m_typedRequestId);
    Remove(request.m_requestId);
    End(request, kCancelled);
  }
}

void PBXWebService::OnIdle(Welm::Time now) {
  constexpr int64_t kLongestWait = 180;
  const CWelmPerfTelemetryStacks scope("webservice", "m_pbxWebService.HeartBeat");
  SendWaiting(State::kHeld,
              [&](const Accepted& held) { return SecondsSince(held.since, now) >= kLongestWait; });
}

void PBXWebService::SessionRenewed() {
  SendWaiting(State::kParked, [](const Accepted&) { return true; });
}

void PBXWebService::SessionRefreshFailed() {
  Finish([](const Accepted& accepted) { return accepted.state == State::kParked; },
         kTransferFailed);
}

// The end.

void PBXWebService::Finish(const std::function<bool(const Accepted&)>& isMeant, int32_t code) {
  const uint64_t last = m_lastNumber;
  // The last ones may still wait for a connection, and must not get that of the first.
  for (Accepted& accepted : std::views::reverse(m_accepted)) {
    if (accepted.state == State::kEnding || !isMeant(accepted)) continue;
    if (accepted.state == State::kSent) EndTransfer(accepted.request->m_requestId);
    accepted.state = State::kEnding;
    accepted.code = code;
  }
  for (;;) {
    const auto next = std::ranges::find_if(m_accepted, [&](const Accepted& accepted) {
      return accepted.number <= last && accepted.state == State::kEnding;
    });
    if (next == m_accepted.end()) return;
    const Accepted ended = *next;
    m_accepted.erase(next);
    End(*ended.request, ended.code);
  }
}

void PBXWebService::EndTransfer(const Text& requestId) {
  m_hub.client->CancelTypedRequest(requestId, 0);  // so that its owner isn't told twice
  m_hub.hostClient->CancelRunnerRequest(requestId, 1);
}

void PBXWebService::CancelWaitingRequest(const Text& requestId) {
  Finish([&](const Accepted& accepted) { return accepted.request->m_requestId == requestId; },
         kCancelled);
}

void PBXWebService::CancelAllRunningRequests(bool beforeTerm) {
  Welm::Log(Welm::LogLevel::Info,
            "[PBXWebService::CancelAllRunningRequests()], before_term = ", beforeTerm);
  Finish([](const Accepted&) { return true; }, kCancelled);
  if (beforeTerm) return;
  // Hosts can also send them as any other typed request.
  const auto isPhoneRequest = [](const BaseRequest& typed) {
    return typed.m_typedRequestId > kFirstKind && typed.m_typedRequestId < kLastKind;
  };
  for (const Text& id : m_hub.client->ListTypedRequestIds(isPhoneRequest)) {
    BaseRequest* const typed = m_hub.client->CancelTypedRequest(id, 0);
    m_hub.hostClient->CancelRunnerRequest(id, 1);
    if (typed) End(*typed, kCancelled);
  }
}

void PBXWebService::Release(bool beforeTerm) {
  if (beforeTerm) m_isRunning = false;
  CancelAllRunningRequests(beforeTerm);
  m_trackers.clear();
}

void PBXWebService::SignedOut() {
  Welm::Log(Welm::LogLevel::Info, "[PBXWebService::NotifyLogout()]");
  m_hub.context.m_phoneKey.Clear();  // first, so that no owner sends another one in this name
  m_sessionId.Clear();
  Release(false);
}

// The user's keys.

void PBXWebService::KeysRenewed(const SessionTokenSet_s& keys,
                                const Welm::CSensitiveStringT& phoneKey) {
  if (!phoneKey.IsEmpty()) m_hub.context.m_phoneKey = phoneKey;
  if (keys.qak.IsEmpty() || keys.qak == m_sessionId) return;
  m_sessionId = keys.qak;
  NotifyListeners(keys);
}

void PBXWebService::UpdateToken(const Text& phoneKey) {
  Welm::Log(Welm::LogLevel::Info, "[PBXWebService::UpdateToken] pak length : ", phoneKey.size());
  m_hub.context.m_phoneKey = phoneKey;
}

void PBXWebService::UpdatePbxDomain(const Text& domain) {
  Welm::Log(Welm::LogLevel::Info, "[PBXWebService::UpdatePbxDomain] ", domain);
  m_hub.context.SetPBXDomain(domain);
}

PBXWebService::Text PBXWebService::SetEncryptIPInfo(const Text& realIp, const Text& key) {
  return EncryptIPInfo(realIp, key);
}

// The list.

void PBXWebService::Accept(PBXWebRequestBase& request, State state) {
  m_accepted.push_back({&request, state, Welm::Time::Now(), ++m_lastNumber});
}

PBXWebService::Accepted* PBXWebService::Find(const Text& requestId) {
  const auto found = std::ranges::find_if(m_accepted, [&](const Accepted& accepted) {
    return accepted.request->m_requestId == requestId;
  });
  return found == m_accepted.end() ? nullptr : &*found;
}

void PBXWebService::Remove(const Text& requestId) {
  std::erase_if(m_accepted, [&](const Accepted& accepted) {
    return accepted.request->m_requestId == requestId;
  });
}

BaseRequest* PBXWebService::Forget(const Text& requestId) {
  const Accepted* const accepted = Find(requestId);
  if (!accepted) return nullptr;
  PBXWebRequestBase* const waiting = accepted->state == State::kSent ? nullptr : accepted->request;
  Remove(requestId);
  if (!waiting) return nullptr;
  waiting->m_flags &= ~BaseRequest::kRequestParked;
  waiting->m_result = kCancelled;
  return waiting;
}
