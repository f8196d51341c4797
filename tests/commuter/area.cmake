set(USES commuter)
set(HAS_THREADS TRUE)
