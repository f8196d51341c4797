// The functions that every PAC script may call.
#pragma once

#include <duktape.h>

#include "proxy/pac_names.h"

namespace QuroProxy {

/// What the script's engine works with; its heap knows it.
struct PacSurroundings {
  Deadline deadline;  // of the question that is being answered
  PacNames names;
  size_t memory = 0;  // in use
};

/// Asked by the engine while a script runs; once true, it stays so until the script has ended.
extern "C" int pac_time_is_up(void* surroundings);

/// Makes them global. May throw a script error.
void AddPacFunctions(duk_context* script);

}  // namespace QuroProxy
