set(USES proxy qNet)
set(HAS_THREADS TRUE)
