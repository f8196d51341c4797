// Read before the source of the script engine.
#pragma once

#define DUK_COMPILING_DUKTAPE
#include <duk_config.h>

// What the engine asks while it works. The first leaves a script that takes too long.
void pac_keep_time(void* engine);
int pac_stack_is_used_up(const void* engine);
#define DUK_USE_INTERRUPT_COUNTER
#define DUK_USE_EXEC_TIMEOUT_CHECK(engine) (pac_keep_time(engine), 0)
#define DUK_USE_NATIVE_STACK_CHECK() pac_stack_is_used_up(thr->heap->heap_udata)

// The host process may have an engine of its own, which this one must not be mixed up with.
#undef DUK_EXTERNAL
#undef DUK_EXTERNAL_DECL
#define DUK_EXTERNAL __attribute__((visibility("hidden")))
#define DUK_EXTERNAL_DECL extern DUK_EXTERNAL
