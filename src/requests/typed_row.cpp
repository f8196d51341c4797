#include "requests/typed_row.h"

#include <response.pb.h>

void ReadResult(HubCore&, BaseRequest& typed, Reply& reply) {
  if (typed.m_result != 0) return;
  const auto* const message = reply.Message();
  typed.m_result = message ? message->result() : ResultCode::kUnreadable;
}

bool IsToBeRead(BaseRequest& typed, const Reply& reply, JsonRule rule) {
  const bool hasSucceeded = typed.m_result == 0, hasBody = !reply.Body().empty();
  if (rule.keepsFailure && !hasSucceeded) return false;
  if (rule.emptyIsStatus && !hasBody) {
    if (reply.Status() > 0) typed.m_result = reply.Status();  // else there was no connection
    return false;
  }
  if (hasBody && (hasSucceeded || rule.readsErrors)) return true;
  typed.m_result = kUnusableJson;
  return false;
}
