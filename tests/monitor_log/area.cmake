set(USES telemetry)
set(HAS_THREADS TRUE)
