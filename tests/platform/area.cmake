set(USES platform)
