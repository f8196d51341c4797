#include "areas/account/account_calls.h"

#include <response.pb.h>

#include "areas/account/account.h"
#include "areas/account/signed_in_profile.h"

namespace {

constexpr int32_t kAccountInfo = 45;

constexpr ClassicRow kCalls[] = {{kAccountInfo, "NVWS::RDFGetAccountInfo", kUsual,
                                  TellProfile<&INVWebServiceSink::OnGetAccountInfo>}};

}  // namespace

void AccountCalls::ServeAccountInfo() {
  AddCalls(m_hub, kCalls);
}

bool AccountCalls::GetAccountInfo(Welm::CStringT& requestId) {
  return Submit(m_hub, requestId, AskWebServer(m_hub, "acc/r", kAccountInfo));
}
