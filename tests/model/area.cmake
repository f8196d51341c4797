set(USES model qWebService)
