set(USES httprequest)
set(HAS_THREADS TRUE)
