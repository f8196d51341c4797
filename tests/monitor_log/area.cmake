set(USES telemetry)
