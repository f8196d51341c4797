set(USES module_host qWebService)
set(HAS_THREADS TRUE)
