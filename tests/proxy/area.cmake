set(USES proxy qNet)
