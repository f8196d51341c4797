#include "qNet/open_requests.h"

#include <ranges>
#include <utility>

#include "httprequest/account_id.h"

namespace qNet {

Ticket OpenRequests::Accept(BaseRequest& typed) {
  if (m_isStopped || Find(typed)) return 0;
  m_open.push_back({typed, ++m_last});
  return m_last;
}

bool OpenRequests::Send(BaseRequest& typed, int32_t option) {
  const Ticket ticket = Accept(typed);
  if (!ticket) return false;
  if (Transfer(*Place(ticket), option)) return true;
  m_open.erase(Place(ticket));
  return false;
}

bool OpenRequests::Transfer(OpenRequest& open, int32_t option) {
  if (!m_transfers.StartTransfer(open.typed, open.ticket, option)) return false;
  open.state = OpenRequest::Sent;
  open.typed.m_flags &= ~BaseRequest::kRequestParked;
  return true;
}

bool OpenRequests::Hold(BaseRequest& typed, const HeldFor& reason) {
  const bool isNew = Accept(typed);
  const OpenRequest* const known = Find(typed);
  if (m_isStopped || known->state != OpenRequest::InHand) return false;
  if (!isNew) typed.m_flags |= BaseRequest::kRequestParked;
  OpenRequest& open = *Place(known->ticket);
  Step(open, OpenRequest::Held);
  open.reasons.push_back(reason);
  open.heldSince = Welm::Time::Now();
  open.account = NV_webservice::httprequest::GetCurrentAccountId();
  return true;
}

void OpenRequests::SendHeld(const Filter& isMeant, const Writer& write) {
  for (const Ticket held : Select(isMeant)) {
    const auto open = Place(held);
    if (open == m_open.end()) continue;  // an owner who was told has ended it
    const Ticket ticket = Step(*open, OpenRequest::InHand);
    if (Transfer(*open, 1)) continue;
    write(open->typed);
    Leave(ticket);
  }
}

void OpenRequests::Complete(Ticket ticket, const Writer& write) {
  const auto open = Place(ticket);
  if (open == m_open.end()) return;
  ticket = Step(*open, OpenRequest::InHand);
  write(open->typed);
  Leave(ticket);
}

void OpenRequests::End(const Filter& isMeant, const Writer& write) {
  std::vector<Ticket> tickets = Select(isMeant);
  // The last ones may still wait for a connection, and must not get that of the first.
  for (Ticket& ticket : std::views::reverse(tickets)) {
    OpenRequest& open = *Place(ticket);
    const Ticket transfer = std::exchange(ticket, Step(open, OpenRequest::Held));
    open.reasons.push_back({this});  // until its owner is told
    write(open.typed);
    m_transfers.EndTransfer(open.typed, transfer, 1);
  }
  for (const Ticket ticket : tickets) Leave(ticket);
}

BaseRequest& OpenRequests::TakeBack(const OpenRequest& open) {
  BaseRequest& typed = open.typed;
  m_open.erase(Place(open.ticket));
  typed.m_flags &= ~BaseRequest::kRequestParked;
  return typed;
}

/// Nothing happens when the request has taken another step. The owner may delete it here, and do
/// anything else.
void OpenRequests::Leave(Ticket ticket) {
  const auto open = Place(ticket);
  if (open != m_open.end()) TakeBack(*open).OnRequestDone();
}

Ticket OpenRequests::Step(OpenRequest& open, OpenRequest::State state) {
  open.state = state;
  return open.ticket = ++m_last;
}

OpenRequests::List::iterator OpenRequests::Place(Ticket ticket) {
  return std::ranges::find(m_open, ticket, &OpenRequest::ticket);
}

/// Those that are in hand have their own way to go.
std::vector<Ticket> OpenRequests::Select(const Filter& isMeant) const {
  std::vector<Ticket> tickets;
  for (const OpenRequest& open : m_open) {
    if (open.state != OpenRequest::InHand && isMeant(open)) tickets.push_back(open.ticket);
  }
  return tickets;
}

const OpenRequest* OpenRequests::Find(const Filter& isMeant) const {
  const auto found = std::ranges::find_if(m_open, isMeant);
  return found == m_open.end() ? nullptr : &*found;
}

const OpenRequest* OpenRequests::Find(const BaseRequest& typed) const {
  return Find([&](const OpenRequest& open) { return &open.typed == &typed; });
}

std::vector<Welm::CStringT> OpenRequests::ListSent(
    const std::function<bool(const BaseRequest&)>& isMeant) {
  std::vector<Welm::CStringT> ids;
  for (const Ticket sent :
       Select([](const auto& open) { return open.state == OpenRequest::Sent; })) {
    const auto open = Place(sent);
    if (open == m_open.end()) continue;
    const Welm::CStringT id = open->typed.m_requestId;
    if (isMeant(open->typed)) ids.push_back(id);
  }
  return ids;
}

void OpenRequests::Stop() {
  m_isStopped = true;
  std::erase_if(m_open, [](const OpenRequest& open) { return open.state == OpenRequest::Sent; });
  End([](const OpenRequest&) { return true; }, WithoutSuccess);
}

}  // namespace qNet
