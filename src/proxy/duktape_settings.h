// Read before the source of the script engine.
#pragma once

#define DUK_COMPILING_DUKTAPE
#include <duk_config.h>

// Ends a script that takes too long.
int pac_time_is_up(void* surroundings);
#define DUK_USE_INTERRUPT_COUNTER
#define DUK_USE_EXEC_TIMEOUT_CHECK(surroundings) pac_time_is_up(surroundings)

// The host process may have an engine of its own, which this one must not be mixed up with.
#undef DUK_EXTERNAL
#undef DUK_EXTERNAL_DECL
#define DUK_EXTERNAL __attribute__((visibility("hidden")))
#define DUK_EXTERNAL_DECL extern DUK_EXTERNAL
