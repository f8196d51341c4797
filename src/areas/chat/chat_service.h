// The service of chat messages, and the service that keeps the keys of encrypted chats. Hosts ask
// both with typed requests.
#pragma once

#include "areas/chat/renewals.h"
#include "chat/chat_service_api.h"

class CXmppMicroService : public IXmppMicroService, public HubService, public TypedRequestService {
 public:
  explicit CXmppMicroService(HubCore& core);

  void SetSink(IXmppMicroServiceSink* sink) { m_sink = sink; }
  IXmppMicroServiceSink* GetSink() const { return m_sink; }
  /// Where it is: as it was announced, or that of the account's own servers.
  const Text& Server(bool ofAccount) const;

  // IXmppMicroService
  void OnSecretRenewResult(bool isNew) override { m_secrets.OnEvent(isNew); }
  void OnTokenRenewResult(bool isNew) override { m_tokens.OnEvent(isNew); }
  void SetMeetingChatContext(const Text& meetingNumber, const Secret& userToken,
                             const Secret& meetingToken, const Text& server) override {
    m_meeting = {meetingNumber, userToken, meetingToken, server};
  }

  // TypedRequestService
  RequestPtr BuildRequest(BaseRequest& typed) override;
  void ReadReply(BaseRequest& typed, Reply& reply) override;

  // HubService
  void OnIdle(Welm::Time now) override;
  void BeforeTerm() override;
  void SignedOut() override;

 private:
  using XMSBaseRequest = NV_webservice::XMSBaseRequest;
  struct Credentials {
    Secret token, secret;
  };

  const Text& Server() const { return Server(m_core.useStoredServerURL); }
  RequestPtr Build(XMSBaseRequest& typed, const Credentials& credentials, bool isInMeeting);
  RequestPtr BuildForKeys(XMSBaseRequest& typed, const Credentials& credentials);

  void RenewSession(XMSBaseRequest& typed, const Reply& reply);
  void RenewKeyServiceToken(const Reply& reply);

  HubCore& m_core;
  IXmppMicroServiceSink* m_sink = nullptr;
  struct {
    Text number;
    Secret userToken, meetingToken;
    Text server;
  } m_meeting;
  Renewals m_tokens, m_secrets;
  Welm::Time m_lastHeartBeat;
};
