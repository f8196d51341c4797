set(USES serialize)
