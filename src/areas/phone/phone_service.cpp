#include "areas/phone/phone_service.h"

#include <pbx.pb.h>

#include "areas/phone/requests/phone_row.h"
#include "core/hub_core.h"
#include "httprequest/transfer_log.h"
#include "platform/log.h"
#include "platform/perf.h"
#include "result_codes.h"
#include "serialize/message_buffer.h"

using NV_webservice::FindPhoneRow;
using NV_webservice::PBXWebRequestBase;
using NV_webservice::PhonePath;
using NV_webservice::PhoneRow;
using NV_webservice::ResponseEx;
using NV_webservice::httprequest::MaskURL;
using NV_webservice::httprequest::TruncateHalfForLog;
using Outcome = RequestOutputBase;

namespace {

constexpr int32_t kFirstKind = 6000, kLastKind = 7000;
constexpr int32_t kCancelled = -1;

/// By the numbers of PBXWebRequestBase::InvokeReason.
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

/// For the log.
Welm::CStringT PathOf(int32_t type) {
  const PhoneRow* const row = FindPhoneRow(type);
  return row ? "/" + PhonePath(*row) : Welm::CStringT();
}

const PBXWebRequestBase* AsPhoneRequest(const qNet::OpenRequest& open) {
  const bool isOfPhone = open.kind >= kFirstKind && open.kind <= kLastKind;
  return isOfPhone ? dynamic_cast<const PBXWebRequestBase*>(&open.typed) : nullptr;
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
            ", req url : ", PathOf(request->m_typedRequestId), ", reqid: ", id);
  if (m_hub.user.phoneKey.IsEmpty()) {
    Welm::Log(Welm::LogLevel::Error, "[PBXWebService::ProcessPBXBaseRequest] token is empty!!");
    return {.result = Outcome::kNoKey};
  }
  const auto hasItsId = [&](const qNet::OpenRequest& open) {
    return AsPhoneRequest(open) && open.typed.m_requestId == id;
  };
  if (Open().Find(hasItsId)) return {.result = Outcome::kIsRunning};
  request->sendMode = sendMode;
  request->retryCount = 0;
  const bool isFlowControlled = request->IsFlowControlled();
  const int32_t outcome = isFlowControlled ? MayLeave(*request) : Outcome::kSent;
  if (outcome != Outcome::kSent) return {.result = outcome};

  const TrackerKey key = KeyOf(*request);  // the record may be gone when it has been sent
  const bool isSent = request->sendDirect ? PerformNow(*request)
                                          : m_hub.client->SendTypedRequest(request, sendMode) != 0;
  if (!isSent) {
    Welm::Log(Welm::LogLevel::Error, "[PBXWebService::ProcessBaseRequest] ret false");
    return {.result = Outcome::kRefused};
  }
  return {id, Outcome::kSent, isFlowControlled ? GiveBackHeld(key) : Text()};
}

PBXWebService::TrackerKey PBXWebService::KeyOf(const PBXWebRequestBase& request) {
  return {request.m_typedRequestId, request.GetTrackerKey()};
}

RequestTracker* PBXWebService::FindTracker(const PBXWebRequestBase& request) {
  const auto found = m_trackers.find(KeyOf(request));
  return found == m_trackers.end() ? nullptr : &found->second;
}

int32_t PBXWebService::MayLeave(PBXWebRequestBase& request) {
  const Welm::Time now = Welm::Time::Now();
  RequestTracker* const tracker = FindTracker(request);
  if (!tracker) {
    m_trackers.try_emplace(KeyOf(request), request.GetTrackerConfig()).first->second.Record(now);
    return Outcome::kSent;
  }
  if (request.delayIfRecent && tracker->HadRecentReply(now)) return HoldBack(request);
  tracker->Record(now);
  const auto isSame = [&](const qNet::OpenRequest& open) {
    const PBXWebRequestBase* const other = AsPhoneRequest(open);
    return open.state == qNet::OpenRequest::Sent && other && other->IsFlowControlled() &&
           request.IsSameRequest(*other);
  };
  if (Open().Find(isSame)) return Outcome::kIsRunning;
  switch (tracker->Process(request.m_typedRequestId, now)) {
    case RequestTracker::Answer::kWait:
      return HoldBack(request);
    case RequestTracker::Answer::kRefused:
      return Outcome::kTooMany;
    case RequestTracker::Answer::kGo:
      break;
  }
  return Outcome::kSent;
}

int32_t PBXWebService::HoldBack(PBXWebRequestBase& request) {
  if (FindHeld(KeyOf(request))) return Outcome::kOtherIsHeld;
  return Hold(request, kTooMany) ? Outcome::kHeld : Outcome::kRefused;
}

const qNet::OpenRequest* PBXWebService::FindHeld(const TrackerKey& key) {
  return Open().Find([&](const qNet::OpenRequest& open) {
    return open.IsHeldFor({this, kTooMany}) && KeyOf(*AsPhoneRequest(open)) == key;
  });
}

/// A later one has left in its place.
PBXWebService::Text PBXWebService::GiveBackHeld(const TrackerKey& key) {
  const qNet::OpenRequest* const held = FindHeld(key);
  return held ? Open().TakeBack(*held).m_requestId : Text();
}

bool PBXWebService::Hold(PBXWebRequestBase& request, Reason reason) {
  if (!Open().Hold(request, {this, reason})) return false;
  request.m_result = kCancelled;  // unless it leaves
  return true;
}

/// Its owner has been told when this returns.
bool PBXWebService::PerformNow(PBXWebRequestBase& request) {
  const RequestPtr http = m_hub.typedRequests.Build(request);
  const qNet::Ticket ticket = http ? Open().Accept(request) : 0;
  if (!ticket) return false;
  const bool isAnswered = m_hub.client->PerformRequestSync(*http);
  Open().Complete(ticket, [&](BaseRequest&) {
    Reply reply(*http, !isAnswered);
    m_hub.typedRequests.Read(request, reply);
  });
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
  Draft draft(context, row->method, server, PhonePath(*row),
              NV_webservice::httprequest::kTypedRequest);
  if (!row->write(draft, *request)) return nullptr;
  RequestPtr http = draft.HeaderIfSet("invoke-reason", InvokeReason(request->invokeReason))
                        .Id(request->m_requestId)
                        .ReplyOfAnySize()
                        .NoCommonHeaders()
                        .Finish();
  if (!http) return nullptr;
  Welm::Log(Welm::LogLevel::Info,
            "[PBXRequestFactory::GetRequestForBaseRequest] Request type : ", row->type,
            ", url : ", MaskURL(http->GetURL()));
  http->SetDelay(request->delayMs);
  context.AddPBXToken(*http, "Authorization");  // it leaves even when nobody can be named
  return http;
}

// And back.

void PBXWebService::ReadReply(BaseRequest& typed, Reply& reply) {
  constexpr int32_t kKeyExpired = 206;
  auto* const request = dynamic_cast<PBXWebRequestBase*>(&typed);
  if (!request) return;
  if (RequestTracker* const tracker = FindTracker(*request)) tracker->NoteReply(Welm::Time::Now());

  Text trackingId;
  reply.Request().GetResponseHeader("x-qm-trackingid", trackingId);
  Welm::Log(Welm::LogLevel::Info, "RequestDoneForBaseRequest",
            " request type: ", typed.m_typedRequestId, " url: ", MaskURL(reply.Request().GetURL()),
            " ret code: ", reply.Status(), " quro errorcode: ", reply.Request().GetErrorCode(),
            " x-qm-trackingid: ", trackingId);
  request->statusCode = reply.Status();
  if (reply.HasFailed() || reply.Status() != 200) return;

  ResponseEx message;
  if (!ParseProtoFromBuffer(message, reply.Body())) {
    request->m_result = ResultCode::kUnreadable;
    return;
  }
  if (message.has_result()) {
    request->m_result = message.result();
    Welm::Log(Welm::LogLevel::Info, "RequestDoneForBaseRequest r.result() ", request->m_result);
  }
  if (message.has_errormessage()) {
    request->errorMessage = message.errormessage();
    Welm::Log(Welm::LogLevel::Info, "RequestDoneForBaseRequest r.errormessage() ",
              TruncateHalfForLog(request->errorMessage));
  }
  if (request->m_result == kKeyExpired) {
    if (!WaitForKey(*request, reply)) {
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
bool PBXWebService::WaitForKey(PBXWebRequestBase& request, const Reply& reply) {
  constexpr int32_t kMostAttempts = 3;
  if (++request.retryCount >= kMostAttempts || !m_isRunning) return false;
  Welm::Log(Welm::LogLevel::Info,
            "RequestDoneForBaseRequest PAK expired Req ID: ", request.m_requestId,
            " Req Type: ", request.m_typedRequestId);
  // The host hears of the renewal, and may sign out at once.
  return m_hub.session.UpdateWebSessionState(reply.Request()) && m_hub.user.Owns(reply.Request()) &&
         Hold(request, kForKey);
}

// What is held.

void PBXWebService::SendHeld(const qNet::OpenRequests::Filter& isDue) {
  Open().SendHeld(isDue, [](BaseRequest& request) {
    Welm::Log(Welm::LogLevel::Error,
              "[PBXWebService::ProcessWaittingRequest] Failed to process base request url : ",
              PathOf(request.m_typedRequestId));
    Welm::Log(Welm::LogLevel::Error,
              "[PBXRequestFlowController::HeartBeat] Failed to Process waitting request : ",
              request.m_requestId, ", request type : ", request.m_typedRequestId);
    request.m_result = kCancelled;
  });
}

void PBXWebService::OnIdle(Welm::Time now) {
  constexpr int64_t kLongestWait = 180;
  const CWelmPerfTelemetryStacks scope("webservice", "m_pbxWebService.HeartBeat");
  SendHeld([&](const qNet::OpenRequest& open) {
    return open.IsHeldFor({this, kTooMany}) && SecondsSince(open.heldSince, now) >= kLongestWait;
  });
}

void PBXWebService::SessionRenewed() {
  SendHeld(qNet::IsHeldFor({this, kForKey}));
}

void PBXWebService::SessionRefreshFailed() {
  Welm::Log(Welm::LogLevel::Info, "[PBXWebService::NotifySessionIDExpiredTimeout()]");
  Open().End(qNet::IsHeldFor({this, kForKey}), qNet::WithResult(ResultCode::kNoReply));
}

// The end.

void PBXWebService::CancelWaitingRequest(const Text& requestId) {
  m_hub.hostClient->CancelRunnerRequest(requestId, 1);  // it may be that of a file
  const auto hasThatId = [&](const qNet::OpenRequest& open) {
    return AsPhoneRequest(open) && open.typed.m_requestId == requestId;
  };
  Open().End(hasThatId, qNet::WithResult(kCancelled));
}

/// Hosts can also send them as any other typed request.
void PBXWebService::CancelAllRunningRequests(bool beforeTerm) {
  Welm::Log(Welm::LogLevel::Info,
            "[PBXWebService::CancelAllRunningRequests()], before_term = ", beforeTerm);
  Open().End(AsPhoneRequest, qNet::WithResult(kCancelled));
}

void PBXWebService::Release(bool beforeTerm) {
  Welm::Log(Welm::LogLevel::Info, "[PBXWebService::Release()], before_term = ", beforeTerm);
  if (beforeTerm) m_isRunning = false;
  CancelAllRunningRequests(beforeTerm);
  m_trackers.clear();
}

void PBXWebService::SignedOut() {
  Welm::Log(Welm::LogLevel::Info, "[PBXWebService::NotifyLogout()]");
  m_sessionId.Clear();
  Release(false);
}

// The user's keys.

void PBXWebService::KeysRenewed(const SessionTokenSet_s& keys,
                                const Welm::CSensitiveStringT& phoneKey) {
  // Some replies, such as that to a new password, may bring none of the user's keys.
  if (!keys.qak.IsEmpty() || !phoneKey.IsEmpty()) m_hub.user.phoneKey = phoneKey;
  if (keys.qak.IsEmpty() || keys.qak == m_sessionId) return;
  m_sessionId = keys.qak;
  NotifyListeners(keys);
}

void PBXWebService::UpdateToken(const Text& phoneKey) {
  Welm::Log(Welm::LogLevel::Info, "[PBXWebService::UpdateToken] pak length : ", phoneKey.size());
  m_hub.user.phoneKey = phoneKey;
}

void PBXWebService::UpdatePbxDomain(const Text& domain) {
  Welm::Log(Welm::LogLevel::Info, "[PBXWebService::UpdatePbxDomain] ", domain);
  m_hub.context.SetPBXDomain(domain);
}
