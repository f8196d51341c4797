// Hears what the web server says about launching a chat or a share.
#pragma once

#include <cstdint>
#include <map>

#include "platform/text.h"

class IQuroLaunchWebSink {
 public:
  using Values = std::map<Welm::CStringT, Welm::CStringT>;

  virtual ~IQuroLaunchWebSink() = default;
  virtual void OnLaunchChatResult(const Welm::CStringT& requestId, int32_t result,
                                  const Values& values) = 0;
  virtual void OnLaunchShareResult(const Welm::CStringT& requestId, int32_t result,
                                   const Values& values) = 0;
};
