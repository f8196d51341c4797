// The proxy settings of the desktop; without a desktop those of the environment.
#pragma once

#include "proxy/proxy_config.h"

namespace QuroProxy {

ProxyConfig ReadSystemSettings();

}  // namespace QuroProxy
