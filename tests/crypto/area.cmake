set(USES crypto)
set(HAS_THREADS TRUE)
