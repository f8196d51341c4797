// What the web server knows of the account, and of the place from which it is asked.
#include "areas/account/account_calls.h"

#include <response.pb.h>

#include "areas/account/account.h"
#include "areas/account/signed_in_profile.h"
#include "records/account_proto.h"
#include "serialize/record.h"

using Sink = INVWebServiceSink;

namespace {

enum Type : int32_t { kAccountInfo = 45, kCountryCodes = 102, kLocation = 157, kStorage = 204 };

void TellCountries(const ClassicReply& r) {
  std::vector<CountryCodeRecord> countries;
  AppendVia<CountryName>(r.message.countrycodes().countrycodes(), countries);
  r.hub.sinks.Notify(&Sink::OnGetCountryCode, r.id, r.code, countries);
}

void TellLocation(const ClassicReply& r) {
  IPLocationInfo_s location;
  FromProtoToData(r.message.ipinfo(), location);
  r.hub.sinks.Notify(&Sink::OnQueryIPLocation, r.id, r.code, location);
}

void TellStorage(const ClassicReply& r) {
  CMRStorageInfo_s storage;
  if (r.message.has_cmrstroage()) FromProtoToData(r.message.cmrstroage(), storage);
  r.hub.sinks.Notify(&Sink::OnGetUserCMRStorageInfo, r.id, r.code, storage);
}

constexpr ClassicRow kCalls[] = {
    {kAccountInfo, "NVWS::RDFGetAccountInfo", kUsual, TellProfile<&Sink::OnGetAccountInfo>},
    {kCountryCodes,
     "NVWS::RDFGetCountryCode",
     {.readsAnyStatus = true,
      .movedCode = kMoved,
      .unreadable = Notice::Before,
      .isSentAgain = true},
     TellCountries},
    {kLocation, "NVWS::RDF_QueryIPLocation", {.unreadable = Notice::After}, TellLocation},
    {kStorage,
     "NVWS::RDF_GetUserCMRStorageInfo",
     {.transferCode = TransferCode::Always, .unreadable = Notice::After},
     TellStorage},
};

}  // namespace

void AccountCalls::ServeAccountInfo() {
  AddCalls(m_hub, kCalls);
}

bool AccountCalls::GetAccountInfo(Text& requestId) {
  return Submit(m_hub, requestId, AskWebServer(m_hub, "acc/r", kAccountInfo));
}

bool AccountCalls::GetCountryCode(Text& requestId) {
  return Submit(m_hub, requestId, AskWebServer(m_hub, "callout/countrycodes", kCountryCodes));
}

bool AccountCalls::QueryIPLocation(Text& requestId) {
  return Submit(m_hub, requestId, AskWebServer(m_hub, "getipinfo", kLocation));
}

bool AccountCalls::GetUserCMRStorageInfo(Text& requestId) {
  return Submit(m_hub, requestId, AskWebServer(m_hub, "cmr/storage", kStorage));
}
