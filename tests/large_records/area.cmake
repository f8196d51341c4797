set(USES model)
