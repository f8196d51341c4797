#include "areas/account/account_calls.h"

#include <response.pb.h>

#include "areas/account/account.h"
#include "records/account_proto.h"

using Sink = INVWebServiceSink;

namespace {

constexpr int32_t kLocation = 157, kStorage = 204;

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
    {kLocation, "NVWS::RDF_QueryIPLocation", {.unreadable = Notice::After}, TellLocation},
    {kStorage,
     "NVWS::RDF_GetUserCMRStorageInfo",
     {.transferCode = TransferCode::Always, .unreadable = Notice::After},
     TellStorage},
};

}  // namespace

void AccountCalls::ServeLocationAndStorage() {
  AddCalls(m_hub, kCalls);
}

bool AccountCalls::QueryIPLocation(Welm::CStringT& requestId) {
  return Submit(m_hub, requestId, AskWebServer(m_hub, "getipinfo", kLocation));
}

bool AccountCalls::GetUserCMRStorageInfo(Welm::CStringT& requestId) {
  return Submit(m_hub, requestId, AskWebServer(m_hub, "cmr/storage", kStorage));
}
