// The folders and files that belong to a chat.
#pragma once

#include "chat/file_storage.h"
#include "core/hub_core.h"

class FileStorage : public TypedRequestService {
 public:
  explicit FileStorage(HubCore& hub) : m_hub(hub) { hub.typedRequests.Add(4000, 4100, *this); }

  RequestPtr BuildRequest(BaseRequest& typed) override;
  void ReadReply(BaseRequest& typed, Reply& reply) override;

 private:
  HubCore& m_hub;
};
