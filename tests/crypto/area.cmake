set(USES crypto freed_memory)
set(HAS_THREADS TRUE)
