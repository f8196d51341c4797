set(USES telemetry module_host)
