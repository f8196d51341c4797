# Makes the source of the script engine keep to a time limit.

# It looks at the clock more often,
s/\(define DUK_HTHREAD_INTCTR_DEFAULT\) .*/\1 64L/

# also while it matches a pattern, instead of counting steps that may take any time,
s/re_ctx->steps_count >= re_ctx->steps_limit/(pac_keep_time(re_ctx->thr->heap->heap_udata), 0)/

# and while it searches one text for another.
s/if (\(duk_memcmp((const void \*) p, (const void \*) q_start,\)/if (pac_keep_time(thr->heap->heap_udata), \1/

# A script that is nested deeply must not use up the thread's stack.
s/comp_ctx->recursion_depth >= comp_ctx->recursion_limit/pac_stack_is_used_up(comp_ctx->thr->heap->heap_udata)/
