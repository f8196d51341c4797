#include "areas/account/account_calls.h"

#include <response.pb.h>

#include "areas/account/account.h"
#include "crypto/encodings.h"

using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

constexpr int32_t kInvitation = 154, kAudioConferences = 200;

void TellInvitation(const ClassicReply& r) {
  r.hub.sinks.Notify(&Sink::OnAddBuddyByEmail, r.id, r.code, Text(r.message.buddyjid()));
}

/// The host reads the reply itself, if it is one.
void TellAudioConferences(const ClassicReply& r) {
  const std::string_view body{r.request.GetResponseData(), r.request.GetResponseDataSize()};
  r.hub.sinks.Notify(&Sink::OnGetUserPACInfo, r.id, r.code,
                     r.isReadable ? crypto::ToBase64(body) : Text());
}

constexpr ClassicRow kCalls[] = {
    {kInvitation, "NVWS::RDFAddBuddyByEmail", {.unreadable = Notice::Before}, TellInvitation},
    {kAudioConferences, "GetUserPACInfo", {}, TellAudioConferences},
};

}  // namespace

void AccountCalls::ServeBuddyInvitation() {
  AddCalls(m_hub, kCalls);
}

bool AccountCalls::AddBuddyByEmail(const Text& email, Text& requestId) {
  return Submit(
      m_hub, requestId,
      AskWebServer(m_hub, "xmpp/inviteBuddy", kInvitation).Needs(email).Param("to", email));
}

bool AccountCalls::GetUserPACInfo(Text& requestId) {
  return Submit(m_hub, requestId, AskWebServer(m_hub, "oi/pac", kAudioConferences));
}
