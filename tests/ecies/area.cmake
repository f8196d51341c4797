set(USES crypto)
