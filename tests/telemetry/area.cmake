set(USES telemetry module_host)
set(HAS_THREADS TRUE)
