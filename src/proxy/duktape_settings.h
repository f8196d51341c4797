// Read before the source of the script engine.
#pragma once

#define DUK_COMPILING_DUKTAPE
#include <duk_config.h>

int pac_stack_is_used_up(const void* engine);
#define DUK_USE_NATIVE_STACK_CHECK() pac_stack_is_used_up(thr->heap->heap_udata)

// The host process may have an engine of its own, which this one must not be mixed up with.
#undef DUK_EXTERNAL
#undef DUK_EXTERNAL_DECL
#define DUK_EXTERNAL __attribute__((visibility("hidden")))
#define DUK_EXTERNAL_DECL extern DUK_EXTERNAL
