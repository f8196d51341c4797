# Makes the source of the script engine keep to a time limit.

# It looks at the clock more often,
s/\(define DUK_HTHREAD_INTCTR_DEFAULT\) .*/\1 64L/

# also while it matches a pattern, instead of counting steps that may take any time,
s/re_ctx->steps_count >= re_ctx->steps_limit/pac_time_is_up(re_ctx->thr->heap->heap_udata)/

# and while it searches one text for another.
s/if (\(duk_memcmp((const void \*) p, (const void \*) q_start,\)/if (!pac_time_is_up(thr->heap->heap_udata) \&\& \1/
