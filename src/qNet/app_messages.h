// The host's messages about the life of the client.
#pragma once

#include <string>

#include "app_state_listener.h"

/// 0: passed on, or of no interest; 4: no name; 7: the body isn't what the name promises.
uint32_t PassAppMessage(IAppStateListener& listener, const char* name, const std::string* body);
