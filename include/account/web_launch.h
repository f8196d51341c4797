// Chats and shares that go on in the browser. What the server says about them is heard by the
// launch sink.
#pragma once

#include "platform/text.h"

class IQuroActionLaunchWebAPI {
 public:
  using Text = Welm::CStringT;
  virtual ~IQuroActionLaunchWebAPI() = default;

  /// The address to open: a template that ends in "%s/%s", with the prefix and the nonce in these
  /// places. An empty nonce is made here; it counts once.
  virtual bool BuildWebLaunchUrl(const Text& prefix, const Text& urlTemplate, Text& nonce,
                                 Text& url) = 0;
  virtual bool LaunchChatOnWeb(const Text& server, const Text& nonce) = 0;
  virtual bool LaunchShareOnWeb(const Text& server, const Text& nonce) = 0;
};
