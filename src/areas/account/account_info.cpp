#include "areas/account/account_info.h"

#include <response.pb.h>

#include "areas/account/account.h"
#include "areas/account/signed_in_profile.h"

namespace {

constexpr int32_t kAccountInfo = 45;

constexpr ClassicRow kCalls[] = {{kAccountInfo, "NVWS::RDFGetAccountInfo", kUsual,
                                  TellProfile<&INVWebServiceSink::OnGetAccountInfo>}};

}  // namespace

AccountInfo::AccountInfo(HubCore& hub) : m_hub(hub) {
  AddCalls(hub, kCalls);
}

bool AccountInfo::GetAccountInfo(Welm::CStringT& requestId) {
  return Submit(m_hub, AskWebServer(m_hub, "acc/r", kAccountInfo).Finish(), requestId);
}
