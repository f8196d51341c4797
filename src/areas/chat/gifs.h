// Animated pictures, by words or by their ids. They come from a server that signing in has named.
#pragma once

#include "core/hub_core.h"

class Gifs : public HubService, public TypedRequestService {
 public:
  explicit Gifs(HubCore& core);

  // TypedRequestService
  RequestPtr BuildRequest(BaseRequest& typed) override;
  void ReadReply(BaseRequest& typed, Reply& reply) override;

  // HubService
  void SignedOut() override { m_server.clear(); }
  void ServerSettings(const com::norvane::webapp::proto::Response& reply, bool inMeeting) override;

 private:
  HubCore& m_core;
  Welm::CStringT m_server;
};
