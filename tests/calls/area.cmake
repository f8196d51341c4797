set(USES qWebService)
set(HAS_THREADS TRUE)
