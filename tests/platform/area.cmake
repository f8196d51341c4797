set(USES platform freed_memory)
set(HAS_THREADS TRUE)
