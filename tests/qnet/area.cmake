set(USES qNet)
