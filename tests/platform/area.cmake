set(USES platform)
set(HAS_THREADS TRUE)
