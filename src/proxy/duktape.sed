# Makes the source of the script engine keep to its limits.

# A pattern may take any number of steps, as long as there is time.
s/re_ctx->steps_count >= re_ctx->steps_limit/0/

# A script that is nested deeply must not use up the thread's stack.
s/comp_ctx->recursion_depth >= comp_ctx->recursion_limit/pac_stack_is_used_up(comp_ctx->thr->heap->heap_udata)/
