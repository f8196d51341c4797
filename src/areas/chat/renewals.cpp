#include "areas/chat/renewals.h"

#include <algorithm>

#include "platform/log.h"
#include "qNet/url_request_client.h"

using NV_webservice::XMSBaseRequest;

bool Renewals::Hold(XMSBaseRequest& typed, uint32_t result) {
  const Welm::CStringT& id = typed.m_requestId;
  const auto log = [&](const auto&... pieces) {
    Welm::Log(Welm::LogLevel::Info, "[", m_settings.handler, "::Handle] ", pieces...);
  };
  if (result != uint32_t(m_settings.refusal)) return false;
  log("handle req:", id);
  if (m_sentAgain.contains(id)) {
    log("handled this req before, ignore.");
    return false;
  }

  if (IsJustRenewed()) {
    log("renew ", m_settings.subject, " too soon. Ignore.");
  } else {
    Welm::CStringT renewalId;
    if (!m_start(typed, renewalId) || renewalId.empty()) return false;
    log("renew ", m_settings.subject, ". renew req:", renewalId);
  }
  typed.m_flags |= BaseRequest::kRequestParked;
  m_held.push_back(&typed);
  m_sentAgain.insert(id);
  // Most likely it left with the old one; and some hosts have a new one at once.
  m_sendsWithNextTick |= IsJustRenewed();
  return true;
}

bool Renewals::IsJustRenewed() const {
  constexpr int64_t kSeconds = 9;
  const Welm::Time now = Welm::Time::Now();
  return !m_lastRenewal.IsNull() && m_lastRenewal <= now &&
         (now - m_lastRenewal).InSeconds() <= kSeconds;
}

void Renewals::OnEvent(bool isNew) {
  Welm::Log(Welm::LogLevel::Info, "[", m_settings.handler, "::OnEvent] renewed: ", isNew);
  m_lastRenewal = isNew ? Welm::Time::Now() : Welm::Time();
  if (isNew) {
    SendAll();
  } else {
    EndAll();
  }
}

void Renewals::SendWhatIsDue() {
  if (m_sendsWithNextTick) SendAll();
}

void Renewals::SendAll() {
  m_sendsWithNextTick = false;
  for (size_t left = m_held.size(); left && !m_held.empty(); --left) {
    XMSBaseRequest& typed = TakeFirst();
    if (m_core.client && m_core.client->SendTypedRequest(&typed, 1)) {
      typed.m_flags &= ~BaseRequest::kRequestParked;
    } else {
      Welm::Log(Welm::LogLevel::Info, "[", m_settings.handler,
                "::OnEvent] process base request failed, req:", typed.m_requestId);
      End(typed);
    }
  }
}

void Renewals::EndAll() {
  m_sendsWithNextTick = false;
  while (!m_held.empty()) End(TakeFirst());
}

/// Each leaves the list before anything happens to it, since its owner may cancel others.
XMSBaseRequest& Renewals::TakeFirst() {
  XMSBaseRequest* const typed = m_held.front();
  m_held.erase(m_held.begin());
  return *typed;
}

void Renewals::End(XMSBaseRequest& typed) {
  m_sentAgain.erase(typed.m_requestId);
  typed.m_flags &= ~BaseRequest::kRequestParked;
  typed.xmsResult = m_settings.failure;
  typed.OnRequestDone();  // its owner may delete it here
}

BaseRequest* Renewals::TakeBack(const Welm::CStringT& requestId) {
  m_sentAgain.erase(requestId);
  const auto held = std::ranges::find(m_held, requestId, &BaseRequest::m_requestId);
  if (held == m_held.end()) return nullptr;
  BaseRequest* const typed = *held;
  m_held.erase(held);
  typed->m_flags &= ~BaseRequest::kRequestParked;
  return typed;
}
