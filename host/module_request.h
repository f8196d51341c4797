// A request that the host words itself, sent by the module.
#pragma once

#include "host/module_host.h"

/// Status and body of the reply, or why there is none. Ticks until it is there.
std::string AskThroughModule(ModuleHost& module, const std::string& url);
