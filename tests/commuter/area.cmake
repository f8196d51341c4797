set(USES commuter)
