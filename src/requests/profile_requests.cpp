#include "requests/profile_requests.h"

#include "requests/draft.h"

RequestPtr CreateProfileByJidRequest(HubCore& hub, const Welm::CStringT& jid, const char* path) {
  const Welm::CStringT server = hub.context.GetWebServerURL(0, 102, hub.useStoredServerURL);
  return Post(hub.context, server, path).Version().Param("jid", jid).Finish();
}
