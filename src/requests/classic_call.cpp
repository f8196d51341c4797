#include "requests/classic_call.h"

bool Submit(HubCore& core, RequestPtr request, Welm::CStringT& id) {
  if (!request || !core.client) return false;
  id = request->GetRequestID();
  return core.client->SubmitRequest(std::move(request)) != 0;
}
