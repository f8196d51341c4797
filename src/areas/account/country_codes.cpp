#include "areas/account/account_calls.h"

#include <response.pb.h>

#include "areas/account/account.h"
#include "records/account_proto.h"
#include "serialize/record.h"

namespace {

constexpr int32_t kCountryCodes = 102;

void TellCountries(const ClassicReply& r) {
  std::vector<CountryCodeRecord> countries;
  AppendVia<CountryName>(r.message.countrycodes().countrycodes(), countries);
  r.hub.sinks.Notify(&INVWebServiceSink::OnGetCountryCode, r.id, r.code, countries);
}

constexpr ClassicRow kCalls[] = {
    {kCountryCodes,
     "NVWS::RDFGetCountryCode",
     {.readsAnyStatus = true, .movedCode = 112, .unreadable = Notice::Before, .isSentAgain = true},
     TellCountries}};

}  // namespace

void AccountCalls::ServeCountryCodes() {
  AddCalls(m_hub, kCalls);
}

bool AccountCalls::GetCountryCode(Welm::CStringT& requestId) {
  return Submit(m_hub, requestId, AskWebServer(m_hub, "callout/countrycodes", kCountryCodes));
}
