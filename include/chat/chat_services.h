// The services behind the chat. What they are asked for are typed requests, for the most part.
#pragma once

#include <cstdint>

#include "platform/text.h"

class IMQTTService;
class IMQTTServiceSink;
class IWebSocketService;
class IWebSocketSink;
class IXmppMicroService;
class IXmppMicroServiceSink;

class IChatServices {
 public:
  virtual ~IChatServices() = default;

  // Messages. Without a sink none of their requests is sent.
  virtual void SetXmppMicroServiceSink(IXmppMicroServiceSink* sink) = 0;
  virtual IXmppMicroServiceSink* GetXmppMicroServiceSink() = 0;
  virtual IXmppMicroService* GetXmppMicroService() = 0;
  /// Its address: the announced one, or that of the account's own servers.
  virtual Welm::CStringT GetXmppMicroServiceText(int32_t ofAccount) = 0;

  // Messages that the server pushes.
  virtual void SetMQTTSink(IMQTTServiceSink* sink, const Welm::CStringT& clientType,
                           const Welm::CStringT& userAgent) = 0;
  virtual IMQTTService* GetMQTTService() = 0;

  // Channels of the host's own.

  /// A channel keeps the sink with which it was opened. Null: none hears of any channel any more.
  virtual void SetWebSocketServiceSink(IWebSocketSink* sink) = 0;
  virtual IWebSocketService* GetWebSocketService() = 0;
  /// The sink hears nothing of it.
  virtual void CloseAllWebSockets() = 0;

  /// Hosts call it before they look for pictures; nothing needs to be done for that.
  virtual void InitGiphyWorkers() {}
  /// Of the account's own server for pictures; empty without one.
  virtual Welm::CStringT GetGiphyHost() = 0;
};
