#include "areas/chat/renewals.h"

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
  qNet::OpenRequests& requests = m_core.client->GetOpenRequests();
  const qNet::OpenRequest* const open = requests.Find(typed);
  if (open && open->TimesHeldFor({this})) {
    log("handled this req before, ignore.");
    return false;
  }

  if (IsJustRenewed()) {
    log("renew ", m_settings.subject, " too soon. Ignore.");
  } else {
    Welm::CStringT renewalId;
    const int failuresBefore = m_failures;
    if (!m_start(typed, renewalId) || renewalId.empty()) return false;
    log(m_settings.begun, renewalId);
    if (m_failures != failuresBefore) {  // some hosts know at once, or sign out
      WriteFailure(typed);
      return false;
    }
  }
  // Most likely it left with the old one; and some hosts have a new one at once.
  m_sendsWithNextTick |= IsJustRenewed();
  return requests.Hold(typed, {this});
}

bool Renewals::IsJustRenewed() const {
  constexpr int64_t kSeconds = 9;
  const Welm::Time now = Welm::Time::Now();
  return !m_lastRenewal.IsNull() && m_lastRenewal <= now &&
         (now - m_lastRenewal).InSeconds() <= kSeconds;
}

void Renewals::OnEvent(bool isNew) {
  Welm::Log(Welm::LogLevel::Info, "[", m_settings.handler, "::OnEvent] ",
            isNew ? m_settings.renewed : m_settings.failed);
  m_lastRenewal = isNew ? Welm::Time::Now() : Welm::Time();
  if (isNew) {
    SendAll();
  } else {
    EndAll();
  }
}

void Renewals::SendWhatIsDue() {
  if (!m_sendsWithNextTick) return;
  int count = 0;
  m_core.client->GetOpenRequests().Find([&](const qNet::OpenRequest& open) {
    count += open.IsHeldFor({this});
    return false;
  });
  Welm::Log(Welm::LogLevel::Info, "[", m_settings.handler,
            "::RetryPendingRequest] retry pending request, size:", count);
  SendAll();
}

void Renewals::SendAll() {
  m_sendsWithNextTick = false;
  m_core.client->GetOpenRequests().SendHeld(qNet::IsHeldFor({this}), [this](BaseRequest& typed) {
    Welm::Log(Welm::LogLevel::Info, "[", m_settings.handler,
              "::OnEvent] process base request failed, req:", typed.m_requestId);
    WriteFailure(typed);
  });
}

void Renewals::EndAll() {
  ++m_failures;
  m_sendsWithNextTick = false;
  m_core.client->GetOpenRequests().End(qNet::IsHeldFor({this}),
                                       [this](BaseRequest& typed) { WriteFailure(typed); });
}

void Renewals::WriteFailure(BaseRequest& typed) const {
  static_cast<XMSBaseRequest&>(typed).xmsResult = m_settings.failure;
}
