// Typed requests: their transfers, and what the client itself holds them for.
#include "httprequest/account_id.h"
#include "qNet/client.h"
#include "qNet/websocket_request.h"

namespace qNet {

using NV_webservice::httprequest::CHttpRequest;
using NV_webservice::httprequest::GetCurrentAccountId;

namespace {

void AddAccount(CHttpRequest& request) {
  constexpr char kHeader[] = "X-Quro-AccountId";
  const Welm::CStringT account = GetCurrentAccountId();
  request.AddHeader(kHeader + (": " + account), kHeader, account);
}

}  // namespace

int32_t UrlRequestClient::SendTypedRequest(BaseRequest* typed, int32_t option) {
  return typed && m_typed.Send(*typed, option);
}

bool UrlRequestClient::StartTransfer(BaseRequest& typed, Ticket ticket, int32_t option) {
  if (!m_runner) return false;
  const auto* const webSocket = dynamic_cast<const ConnectWebSocketRequest*>(&typed);
  Handed handed{webSocket ? CreateWebSocketRequest(*webSocket)
                          : m_sink->GetRequestFor(typed, option)};
  if (!handed.request) return false;

  CHttpRequest& request = *handed.request;
  request.m_ticket = ticket;
  if (webSocket && m_sink->MayKnowUser(request.GetURL())) AddAccount(request);
  if (typed.m_flags & BaseRequest::kRequestMarked) request.m_abortOnGiveUp = 1;
  if (!HandOver(handed, option)) return false;
  typed.m_requestId = request.GetRequestID();
  m_sink->OnTypedRequestStart(typed, request);
  return true;
}

void UrlRequestClient::ReadTyped(CHttpRequest& request, bool failed, BaseRequest& typed) {
  constexpr int32_t kFirstWithOwnResult = 150, kLastWithOwnResult = 199;
  const int32_t type = typed.m_typedRequestId;
  if (auto* const webSocket = dynamic_cast<ConnectWebSocketRequest*>(&typed)) {
    webSocket->m_curlCode = request.GetCurlCode();
  }
  if (m_sink->OnTypedRequestDone(request, failed, typed)) return;

  if (failed) {
    typed.m_result = ResultCode::kNoReply;
  } else if (request.GetHttpStatus() == 200) {
    typed.m_result = 0;
  } else if (type < kFirstWithOwnResult || type > kLastWithOwnResult) {
    typed.m_result = int32_t(request.GetErrorCode());
  }
}

void UrlRequestClient::EndTransfer(const BaseRequest& typed, Ticket ticket, int32_t reason) {
  if (Handed* const handed = m_handed.FindRunning(ticket)) {
    Cancel(*handed, reason);
  } else if (RequestPtr parked = m_parked.TakeById(typed.m_requestId)) {
    EndCancelled({std::move(parked)});
  }
}

BaseRequest* UrlRequestClient::CancelTypedRequest(const Welm::CStringT& requestId, int32_t mode) {
  const auto isMeant = [&](const OpenRequest& open) {
    return open.state != OpenRequest::InHand && open.typed.m_requestId == requestId;
  };
  const OpenRequest* const open = requestId.empty() ? nullptr : m_typed.Find(isMeant);
  if (!open) return nullptr;
  if (mode == 0) {
    // Its transfer goes on, and whoever followed it may be deleted with the record.
    if (Handed* const handed = m_handed.FindRunning(open->ticket)) {
      handed->request->SetProgressSink(nullptr);
    } else {
      m_parked.TakeById(requestId);
    }
    return &m_typed.TakeBack(*open);
  }
  if (open->state == OpenRequest::Held) {
    m_typed.End(isMeant, WithoutSuccess);
  } else {
    EndTransfer(open->typed, open->ticket, mode);
  }
  return nullptr;
}

// Those that wait for the web session.

bool UrlRequestClient::AddWaitingTypedRequest(BaseRequest& typed) {
  constexpr int64_t kMostTimes = 2;
  const OpenRequest* const open = m_typed.Find(typed);
  const bool mayWait = !open || open->TimesHeldFor(m_forSession) < kMostTimes;
  return mayWait && m_typed.Hold(typed, m_forSession);
}

void UrlRequestClient::FlushWaitingTypedRequests(bool resubmit) {
  const OpenRequests::Filter waits = IsHeldFor(m_forSession);
  if (!m_typed.Find(waits)) return;  // asked with every tick
  const Welm::CStringT account = GetCurrentAccountId();
  const auto isOfAnother = [&](const OpenRequest& open) {
    return !account.empty() && !open.account.empty() && open.account != account;
  };
  m_typed.End(
      [&](const OpenRequest& open) { return waits(open) && (!resubmit || isOfAnother(open)); },
      WithoutSuccess);
  if (resubmit) m_typed.SendHeld(waits, WithoutSuccess);
}

}  // namespace qNet
