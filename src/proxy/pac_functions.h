// The functions that every PAC script may call.
#pragma once

#include <duktape.h>

namespace QuroProxy {

/// Makes them global. May throw a script error.
void AddPacFunctions(duk_context* script);

}  // namespace QuroProxy
