#include "areas/account/account.h"

bool Account::Race(Welm::CStringT& id, const PlainRace& ways, const RequestMaker& make,
                   const RaceCallback& done) {
  RequestPtr request = make(ways.proxyUrl);
  if (!request) return false;
  id = request->GetRequestID();
  return hub.client && hub.client->EmitConnectionPKRequest(std::move(request), make, done, ways);
}

void Account::EndSignIn() {
  if (hub.hostClient) hub.hostClient->CancelRequest(signIn.pollId, 0);
  signIn = {};
}
