#include "qWebService/dns_txt_lookups.h"

#include <arpa/nameser.h>

#include <utility>

namespace {

constexpr DnsChannel::Patience kPatience{1000, 3};

void ReadRecords(const unsigned char* answer, int length, DnsTxtLookupResult& result) {
  ares_txt_reply* first = nullptr;
  const int code = ares_parse_txt_reply(answer, length, &first);
  if (code != ARES_SUCCESS) {
    result.error.Format("ares_parse_txt_reply failed: [%d] %s", code, ares_strerror(code));
    return;
  }
  for (const ares_txt_reply* text = first; text; text = text->next) {
    result.records.emplace_back(reinterpret_cast<const char*>(text->txt), text->length);
  }
  ares_free_data(first);
}

}  // namespace

struct DnsTxtLookups::Lookup {
  DnsTxtLookups& owner;
  DnsTxtLookupResult result;
};

void DnsTxtLookups::LookUp(const Welm::CStringT& requestId, const Welm::CStringT& domain) {
  // A channel keeps the servers that it began with, and the machine may have moved since.
  if (!m_open) m_channel = std::make_unique<DnsChannel>(kPatience);
  if (!m_channel->Get()) {
    m_results.push_back(
        {requestId, domain, {}, "channel_ not initialzied. Init error: " + m_channel->Error()});
    return;
  }
  ++m_open;
  auto lookup = std::make_unique<Lookup>(Lookup{*this, {requestId, domain}});
  ares_query(m_channel->Get(), domain.c_str(), ns_c_in, ns_t_txt, OnDnsTxtLookupDone,
             lookup.release());
}

void DnsTxtLookups::OnDnsTxtLookupDone(void* context, int status, int timeouts,
                                       unsigned char* answer, int length) {
  const std::unique_ptr<Lookup> lookup(static_cast<Lookup*>(context));
  DnsTxtLookupResult& result = lookup->result;
  if (status == ARES_SUCCESS) {
    ReadRecords(answer, length, result);
  } else {
    result.error.Format("looking up TXT failed: [%d] %s; # of timeouts: %d", status,
                        ares_strerror(status), timeouts);
  }
  --lookup->owner.m_open;
  lookup->owner.m_results.push_back(std::move(result));
}

void DnsTxtLookups::OnIdle(Welm::Time) {
  if (m_open) m_channel->Process(0);
  for (const DnsTxtLookupResult& result : std::exchange(m_results, {})) m_deliver(result);
}

void DnsTxtLookups::BeforeTerm() {
  m_channel.reset();
  m_results.clear();
}
