#include "areas/account/account_calls.h"

#include <response.pb.h>

#include "areas/account/account.h"
#include "crypto/encodings.h"

namespace {

constexpr int32_t kSigning = 86;

constexpr ClassicRow kCalls[] = {{kSigning,
                                  "MSGSignCert",
                                  {.unreadable = Notice::After, .isSentAgain = true},
                                  [](const ClassicReply& r) {
                                    r.hub.sinks.Notify(
                                        &INVWebServiceSink::OnMSGSignCert, r.id, r.code,
                                        Welm::CStringT(r.message.encryptedsignature()));
                                  }}};

}  // namespace

void AccountCalls::ServeCertificateRequest() {
  AddCalls(m_hub, kCalls);
}

int AccountCalls::MSGSignCert(const Welm::CStringT& request, Welm::CStringT& requestId) {
  return Submit(m_hub, requestId,
                AskAccountServer(m_hub, "e2e/handleCSR", kSigning)
                    .Needs(request)
                    .Param("csr", crypto::ToBase64(request)));
}
