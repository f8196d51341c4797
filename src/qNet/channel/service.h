// The channels that the host has opened.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "qNet/channel/channel.h"

namespace NV_webservice {

class CWebSocketService final : public IWebSocketService {
 public:
  explicit CWebSocketService(const CWebSocketChannel::Client& client) : m_client(client) {}

  /// Of the channels that are opened from now on; the others keep theirs. Null: none can be opened,
  /// and nobody hears of the others any more.
  void SetSink(IWebSocketSink* sink);

  bool Open(const Text& url, Text& channelId, bool isQuiet) override;
  void Close(const Text& channelId, int32_t code) override;
  bool SendText(const Text& channelId, std::string_view text) override;
  bool Send(int32_t opcode, const Text& channelId, std::string_view data) override;
  void SetKeepAliveInterval(const Text& channelId, int64_t seconds) override;

  void CloseAllChannels();
  void HeartBeat();

 private:
  using ChannelPtr = std::unique_ptr<CWebSocketChannel>;

  CWebSocketChannel* Find(const Text& channelId);

  const CWebSocketChannel::Client m_client;
  IWebSocketSink* m_sink = nullptr;
  std::map<Text, ChannelPtr> m_channels;
  std::vector<ChannelPtr> m_left;  // since one of them may be calling
};

}  // namespace NV_webservice
