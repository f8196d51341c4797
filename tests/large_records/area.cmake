set(USES model phone)
