#pragma once

#include "account/web_launch.h"
#include "core/hub_core.h"

class WebLaunch : public virtual IQuroActionLaunchWebAPI {
 public:
  explicit WebLaunch(HubCore& hub);

  bool BuildWebLaunchUrl(const Text& prefix, const Text& urlTemplate, Text& nonce,
                         Text& url) override;
  bool LaunchChatOnWeb(const Text& server, const Text& nonce) override;
  bool LaunchShareOnWeb(const Text& server, const Text& nonce) override;

 private:
  HubCore& m_hub;
};
